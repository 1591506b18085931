import type { ClientHints } from '../../platform/sessions.ts';

interface ChromeIdentity {
  readonly userAgent: string;
  readonly clientHints: ClientHints;
}

/**
 * Returns the user agent and the client hints that Google Chrome of the browser engine's version
 * sends to sites.
 */
export function buildChromeIdentity(
  engineAgent: string,
  platform: NodeJS.Platform,
): ChromeIdentity {
  const [, major = '134'] = /Chrome\/(\d+)/.exec(engineAgent) ?? [];
  const isMac = platform === 'darwin';
  const system = isMac ? 'Macintosh; Intel Mac OS X 10_15_7' : 'Windows NT 10.0; Win64; x64';
  return {
    userAgent: `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${major}.0.0.0 Safari/537.36`,
    clientHints: {
      brands: [
        { brand: 'Not(A:Brand', version: '99' },
        { brand: 'Google Chrome', version: major },
        { brand: 'Chromium', version: major },
      ],
      // On a Mac, the engine already describes the system as Chrome does.
      ...(!isMac && WINDOWS),
    },
  };
}

const WINDOWS = Object.freeze({
  platform: 'Windows',
  platformVersion: '10.0.0',
  architecture: 'x86',
  bitness: '',
});
