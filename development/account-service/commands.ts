import { randomUUID } from 'node:crypto';
import { isServiceRefusalCode } from '../../src/main/local/account/service/account-codes.ts';
import {
  type Guard,
  type Guarded,
  isFiniteNumber,
  isRecord,
  oneOf,
  type Read,
  record,
  text,
  whole,
} from '../../src/shared/strict-read.ts';
import { faults } from '../faults.ts';
import type { AccountEntry } from './account-book.ts';
import { RULES, type ServiceRules } from './accounts.ts';
import { insist } from './refusal.ts';
import type { RouteName } from './routes.ts';

/** By its name; "keys" is where the service publishes those with which it signs. */
export type FaultyRoute = RouteName | 'keys';

/** How the next answer of a route differs from the true one. */
const OTHERWISE = {
  /** In place of its own. */
  members: isRecord,
  /** The header `Date`. */
  date: text(100),
  /** It comes so much later. */
  afterSeconds: whole(0),
};
export type OtherAnswer = Read<Record<never, never>, typeof OTHERWISE>;

/** What a test or a developer has the service do that it would not do of itself. */
const formsFor = (route: Guard<FaultyRoute>) =>
  [
    // The next request of the route is refused, before anything of it is done.
    record(
      { do: oneOf(['refuse']), route, code: isServiceRefusalCode },
      { retryAfterSeconds: whole(0) },
    ),
    // It is done, but the connection breaks before the answer, or nothing more is heard.
    record({ do: oneOf(['lose-answer', 'fall-silent']), route }),
    // It is not even done, or refused by what stands before the service.
    record({ do: oneOf(['stay-silent', 'block-at-edge']), route }),
    record({ do: oneOf(['answer-otherwise']), route }, OTHERWISE),
    record({ do: oneOf(['set-clock']), offsetSeconds: isFiniteNumber }),
    record({ do: oneOf(['set-rules']), rules: record({}, RULES) }),
    // `account` is an e-mail address. If several accounts have had the address, the newest is
    // meant. "fill" adds computers that were last used long ago, until the account has reached its
    // limit.
    record({
      do: oneOf(['suspend', 'restore', 'fill', 'remove-computers']),
      account: text(320),
    }),
  ] as const;
export type Command = Guarded<ReturnType<typeof formsFor>[number]>;

/** A developer's own words: a slip of the pen is told, never silently ignored. */
export function readCommand(body: unknown, routes: readonly FaultyRoute[]): Command {
  const isCommand = formsFor(oneOf(routes)).some(form => form(body));
  insist(isCommand, 'bad-request');
  return body as Command;
}

type Fault = Extract<Command, { readonly route: FaultyRoute }>;

export function control(
  entries: readonly AccountEntry[],
  usualRules: ServiceRules,
  systemNow: () => number,
) {
  let rules = usualRules;
  let offsetMs = 0;
  const routeFaults = faults<Fault>();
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

  return Object.freeze({
    rules: () => rules,
    now,
    command(command: Command) {
      if ('route' in command) {
        routeFaults.add(command);
      } else if (command.do === 'set-clock') {
        offsetMs = command.offsetSeconds * 1000;
      } else if (command.do === 'set-rules') {
        rules = { ...rules, ...command.rules };
      } else {
        const account = entries.findLast(
          ({ email, state }) => email === command.account && state !== 'deleted',
        );
        insist(account, 'not-found');
        if (command.do === 'fill') fill(account);
        else if (command.do === 'remove-computers')
          account.removedComputers.push(...account.computers.splice(0));
        else account.state = command.do === 'suspend' ? 'suspended' : 'active';
        // No session outlives a suspension.
        if (command.do === 'restore')
          for (const computer of account.computers) computer.chain = null;
      }
    },
    /** How many faults still wait for their request. */
    faultsLeft: routeFaults.left,
    /** What was asked for the next request of the route. */
    takeFault: routeFaults.take,
  });
}
