import { BROWSER_PARTITION } from '../../shared/contracts/managed-browser.ts';
import { WHATSAPP_PARTITION } from './browser-partitions.ts';

/** How the browser of a partition names itself to sites, where the engine has a name of its own. */
export function userAgentOf(
  partition: string,
  engineAgent: string,
  platform: NodeJS.Platform,
): string {
  switch (partition) {
    // Here the person browses at will, and sites may know with what.
    case BROWSER_PARTITION:
      return engineAgent;
    // This site turns away every browser that it does not know.
    case WHATSAPP_PARTITION:
      return chromeAgent(engineAgent, platform);
    default:
      return engineAgent.replace(/ QtWebEngine\/\S+/, '');
  }
}

function chromeAgent(engineAgent: string, platform: NodeJS.Platform): string {
  const [, major = '134'] = /Chrome\/(\d+)/.exec(engineAgent) ?? [];
  const system =
    platform === 'darwin' ? 'Macintosh; Intel Mac OS X 10_15_7' : 'Windows NT 10.0; Win64; x64';
  return `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${major}.0.0.0 Safari/537.36`;
}
