import { PROXY_BYPASS_SWITCH, type Switches } from '../../../platform/application.ts';
import {
  HOST_RESOLVER_RULES_SWITCH,
  LOCAL_HOST,
  LOOPBACK_ADDRESS,
} from '../../../shared/contracts/local-constants.ts';
import { LocalShellError } from '../vault/shell-error.ts';

/**
 * Maps the private host to the front's port, before the rules that stand there already. The engine
 * reads them while it starts, so this must come earlier. Answers all rules now in force.
 */
export function installLocalHostResolverRule(
  switches: Switches,
  port: number,
  isReady: () => boolean,
): string {
  if (isReady()) throw new LocalShellError('LOCAL_ADDRESS_TOO_LATE');
  // Behind a proxy the rule would not be asked.
  switches.append(PROXY_BYPASS_SWITCH, LOCAL_HOST);
  const rule = buildLocalHostResolverRule(port);
  const standing = switches.value(HOST_RESOLVER_RULES_SWITCH).trim();
  if (standing === rule) return rule;
  if (conflictsWithLocalRule(standing)) throw new LocalShellError('LOCAL_ADDRESS_CONFLICT');
  const rules = standing === '' ? rule : `${rule}, ${standing}`;
  switches.append(HOST_RESOLVER_RULES_SWITCH, rules);
  return rules;
}

function buildLocalHostResolverRule(port: number): string {
  if (!Number.isInteger(port) || port < 1 || port > 65_535) {
    throw new Error('The front port must be an integer between 1 and 65535.');
  }
  return `MAP ${LOCAL_HOST} ${LOOPBACK_ADDRESS}:${port}`;
}

/** Whether a rule would lead the private host elsewhere or keep it from being mapped. */
function conflictsWithLocalRule(rules: string): boolean {
  return rules.split(',').some(rule => {
    const [verb = '', pattern] = rule.trim().split(/\s+/);
    if (pattern === undefined) return false;
    const matches = (host: string) => chromiumPatternMatches(patternHost(pattern), host);
    switch (verb.toUpperCase()) {
      case 'MAP':
        return matches(LOCAL_HOST);
      case 'EXCLUDE':
        return matches(LOCAL_HOST) || matches(LOOPBACK_ADDRESS);
      default:
        return false;
    }
  });
}

/** The pattern without a port at its end. */
function patternHost(pattern: string): string {
  return pattern.replace(/(?<=.):\d+$/, '');
}

/** "*" stands for any run of characters and "?" for one; letter case does not count. */
function chromiumPatternMatches(pattern: string, text: string): boolean {
  const source = pattern
    .replace(/[.+^${}()|[\]\\]/g, '\\$&')
    .replace(/\*+/g, '.*')
    .replaceAll('?', '.');
  return new RegExp(`^${source}$`, 'is').test(text);
}
