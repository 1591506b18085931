import { randomUUID } from 'node:crypto';
import type { ServiceRefusalCode } from '../../src/main/local/account/service/account-codes.ts';
import type { AccountEntry } from './account-book.ts';
import type { ServiceRules } from './accounts.ts';
import { insist } from './refusal.ts';
import type { RouteName } from './routes.ts';

/** What a test or a developer has the service do that it would not do of itself. */
export type Command =
  /** The next request of the route is refused, before anything of it is done. */
  | {
      readonly do: 'refuse';
      readonly route: RouteName;
      readonly code: ServiceRefusalCode;
      readonly retryAfterSeconds?: number;
    }
  /** The next request is done and never answered; or neither; or refused by what stands before. */
  | { readonly do: 'lose-answer' | 'stay-silent' | 'block-at-edge'; readonly route: RouteName }
  | { readonly do: 'set-clock'; readonly offsetSeconds: number }
  | { readonly do: 'set-rules'; readonly rules: Partial<ServiceRules> }
  /** By the person's address. "fill" adds computers long unused, as many as the account may have. */
  | { readonly do: 'suspend' | 'restore' | 'fill'; readonly account: string };

const COMMANDS = [
  'refuse',
  'lose-answer',
  'stay-silent',
  'block-at-edge',
  'set-clock',
  'set-rules',
  'suspend',
  'restore',
  'fill',
];

/** A developer's own words: only what would be silently ignored is refused. */
export function readCommand(body: object | null): Command {
  insist(body && 'do' in body && COMMANDS.includes(String(body.do)), 'bad-request');
  return body as Command;
}

export type Fault = Extract<Command, { readonly route: RouteName }>;

export interface Control {
  readonly rules: () => ServiceRules;
  readonly now: () => number;
  command(command: Command): void;
  /** What was asked for the next request of the route. */
  takeFault(route: RouteName): Fault | null;
}

export function control(
  entries: readonly AccountEntry[],
  usualRules: ServiceRules,
  systemNow: () => number,
): Control {
  let rules = usualRules;
  let offsetMs = 0;
  const faults: Fault[] = [];
  const now = () => systemNow() + offsetMs;

  function fill({ computers }: AccountEntry) {
    while (computers.length < rules.maxDevices) {
      const longAgo = new Date(now() - 100 * 86_400_000).toISOString();
      const number = computers.length + 1;
      computers.push({
        deviceId: randomUUID(),
        jkt: `none-${randomUUID()}`,
        name: `Old computer ${number}`,
        platform: number % 2 === 0 ? 'windows' : 'macos',
        appVersion: '0.1.0',
        createdAt: longAgo,
        lastSeenAt: longAgo,
        signedInAt: longAgo,
        authTime: 0,
        chain: null,
      });
    }
  }

  return Object.freeze<Control>({
    rules: () => rules,
    now,
    command(command) {
      if ('route' in command) {
        faults.push(command);
      } else if (command.do === 'set-clock') {
        offsetMs = command.offsetSeconds * 1000;
      } else if (command.do === 'set-rules') {
        rules = { ...rules, ...command.rules };
      } else {
        const account = entries.find(
          ({ email, state }) => email === command.account && state !== 'deleted',
        );
        insist(account, 'not-found');
        if (command.do === 'fill') fill(account);
        else account.state = command.do === 'suspend' ? 'suspended' : 'active';
      }
    },
    takeFault(route) {
      const index = faults.findIndex(fault => fault.route === route);
      return index < 0 ? null : (faults.splice(index, 1)[0] ?? null);
    },
  });
}
