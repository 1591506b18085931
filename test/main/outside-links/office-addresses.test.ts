import { expect, it, vi } from 'vitest';
import {
  redactOfficeUriForLog,
  validateOfficeUri,
} from '../../../src/main/outside-links/office-address.ts';
import { createOfficeLauncher } from '../../../src/main/outside-links/office-launcher.ts';
import type { Programs } from '../../../src/platform/programs.ts';
import { testDesktop } from '../../support/desktop.ts';
import { testPageDesktop } from '../../support/page-desktop.ts';

const DOCUMENT = 'https://firm.sharepoint.com/plan.docx';

it.each([
  `ms-word:ofe|u|${DOCUMENT}`,
  `ms-excel:NFT|u|${DOCUMENT}?web=1`,
  'ms-powerpoint:ofe|u|https://FIRM.SharePoint.com/Plan%201.pptx',
  'ms-word:ofe|u|https://1drv.ms/w/1',
])('lets %s start an Office program', uri => {
  expect(validateOfficeUri(uri)).toEqual({ ok: true, uri });
});

it.each([
  [`MS-WORD:ofe|u|${DOCUMENT}`, 'not-office-protocol'],
  [`mailto:${DOCUMENT}`, 'not-office-protocol'],
  [DOCUMENT, 'not-office-protocol'],
  ...Array.from(' \t"`$;\\é\u202e', sign => [
    `ms-word:ofe|u|${DOCUMENT}${sign}`,
    'unsafe-characters',
  ]),
  [`ms-word:ofv|u|${DOCUMENT}`, 'unsupported-office-command'],
  [`ms-word:${DOCUMENT}`, 'unsupported-office-command'],
  ['ms-word:ofe|u|https://firm.sharepoint.com', 'non-canonical-url'],
  ['ms-word:ofe|u|https://firm.sharepoint.com/a/../b', 'non-canonical-url'],
  ['ms-word:ofe|u|https://firm.sharepoint.com:443/a', 'non-canonical-url'],
  [`ms-word:nft|u|${DOCUMENT}|s|https://evil.test/`, 'non-canonical-url'],
  ['ms-word:ofe|u|https://firm.sharepoint.com:444/a', 'host-not-allowlisted'],
  ['ms-word:ofe|u|https://dana@firm.sharepoint.com/a', 'host-not-allowlisted'],
  ['ms-word:ofe|u|http://firm.sharepoint.com/a', 'host-not-allowlisted'],
  ['ms-word:ofe|u|file:///etc/passwd', 'host-not-allowlisted'],
  ['ms-word:ofe|u|//server/share/a.docx', 'host-not-allowlisted'],
  ['ms-word:ofe|u|https://evilsharepoint.com/a', 'host-not-allowlisted'],
  [`ms-word:ofe|u|${DOCUMENT}?${'a'.repeat(8192)}`, 'host-not-allowlisted'],
])('refuses %.80s: %s', (address, reason) => {
  expect(validateOfficeUri(address)).toEqual({ ok: false, reason });
});

it.each([
  ['ms-word:OFE|u|https://Firm.sharepoint.com/plan.docx?key=7', '//firm.sharepoint.com/'],
  [`ms-word:${DOCUMENT}`, 'ms-word:<redacted>'],
  ['ms-word:ofe|u|\\\\server\\plan.docx', 'ms-word:<redacted>'],
  [DOCUMENT, '<non-office-uri>'],
])('shows a log of %s no document', (address, told) => {
  const redacted = redactOfficeUriForLog(address);
  expect(redacted).toContain(told);
  expect(redacted).not.toMatch(/plan|key/);
});

/** A computer whose programs all end with the code. */
async function launching(platform: NodeJS.Platform, code = 0) {
  const { desktop, host } = await testDesktop();
  const run = vi.fn<Programs['run']>(async () => ({ code, stdout: '' }));
  const { pageDesktop } = testPageDesktop({
    ...desktop,
    application: { ...desktop.application, platform },
    programs: { ...desktop.programs, run },
  });
  const log = vi.fn();
  return { run, host, log, launcher: createOfficeLauncher({ desktop: pageDesktop, log }) };
}

it('hands an address over on Windows where no command line can read it', async () => {
  const { run, launcher } = await launching('win32');
  expect(launcher.launchOfficeUriFireAndForget(`ms-word:ofe|u|${DOCUMENT}?a='&calc`)).toBe(true);
  const [program = '', args, options] = run.mock.calls[0] ?? [];
  expect(program).toMatch(/^[A-Z]:\\.+\\powershell\.exe$/);
  expect(args?.join(' ')).not.toContain('sharepoint');
  expect(options).toEqual({
    limitMs: 120_000,
    env: { VIMRA_OFFICE_URI: `ms-word:ofe|u|${DOCUMENT}?a=%27&calc` },
  });
});

it.each(['darwin', 'linux', 'win32'] as const)(
  'tells of a hand-over that fails on %s',
  async platform => {
    const { launcher, host, log } = await launching(platform, 1);
    host.reply('outside.open', () => false);
    const launch = launcher.launchOfficeUri(`ms-word:ofe|u|${DOCUMENT}`);
    const ended = launch.accepted ? launch.completion : Promise.resolve();
    await expect(ended).rejects.toThrow('OFFICE_URI_LAUNCH_FAILED');
    expect(log.mock.calls).toEqual([[`[office-uri] ${platform} handoff failed`]]);
  },
);

it('starts nothing for an address that it refuses', async () => {
  const { launcher, run } = await launching('darwin');
  expect(launcher.launchOfficeUriFireAndForget('ms-word:ofe|u|https://a.test/')).toBe(false);
  expect(run).not.toHaveBeenCalled();
});
