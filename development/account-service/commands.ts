import { randomUUID } from 'node:crypto';
import {
  isServiceRefusalCode,
  type ServiceRefusalCode,
} from '../../src/main/local/account/service/account-codes.ts';
import {
  type Fields,
  isBoolean,
  isFiniteNumber,
  isRecord,
  listOf,
  nullable,
  oneOf,
  record,
  text,
  whole,
} from '../../src/shared/strict-read.ts';
import { faults } from '../faults.ts';
import type { AccountEntry } from './account-book.ts';
import type { ServiceRules } from './accounts.ts';
import { insist } from './refusal.ts';
import type { RouteName } from './routes.ts';

const ROUTE_FAULTS = [
  /** The next request is done, but the connection breaks before the answer. */
  'lose-answer',
  /** It is done, and then nothing more is heard. */
  'fall-silent',
  /** It is not even done. */
  'stay-silent',
  /** It is refused by what stands before the service. */
  'block-at-edge',
] as const;

/** By its name; "keys" is where the service publishes those with which it signs. */
export type FaultyRoute = RouteName | 'keys';

/** How the next answer of a route differs from the true one. */
export interface OtherAnswer {
  /** In place of its own. */
  readonly members?: Fields;
  /** The header `Date`. */
  readonly date?: string;
  /** It comes so much later. */
  readonly afterSeconds?: number;
}

/** What a test or a developer has the service do that it would not do of itself. */
export type Command =
  /** The next request of the route is refused, before anything of it is done. */
  | {
      readonly do: 'refuse';
      readonly route: FaultyRoute;
      readonly code: ServiceRefusalCode;
      readonly retryAfterSeconds?: number;
    }
  | { readonly do: (typeof ROUTE_FAULTS)[number]; readonly route: FaultyRoute }
  | ({ readonly do: 'answer-otherwise'; readonly route: FaultyRoute } & OtherAnswer)
  | { readonly do: 'set-clock'; readonly offsetSeconds: number }
  | { readonly do: 'set-rules'; readonly rules: Partial<ServiceRules> }
  /** By the address of who signed up last with it. "fill" adds computers long unused, as many as the account may have. */
  | { readonly do: 'suspend' | 'restore' | 'fill'; readonly account: string };

/** A developer's own words: a slip of the pen is told, never silently ignored. */
export function readCommand(body: unknown, routes: readonly FaultyRoute[]): Command {
  const route = oneOf(routes);
  const refuse = record({ do: oneOf(['refuse']), route, code: isServiceRefusalCode }, RETRY_AFTER);
  const fail = record({ do: oneOf(ROUTE_FAULTS), route });
  const differ = record(
    { do: oneOf(['answer-otherwise']), route },
    { members: isRecord, date: text(100), afterSeconds: whole(0) },
  );
  const isCommand = [refuse, fail, differ, setClock, setRules, change].some(form => form(body));
  insist(isCommand, 'bad-request');
  return body as Command;
}

const RETRY_AFTER = { retryAfterSeconds: whole(0) };
const setClock = record({ do: oneOf(['set-clock']), offsetSeconds: isFiniteNumber });
const change = record({ do: oneOf(['suspend', 'restore', 'fill']), account: text(320) });
const areRules = record(
  {},
  {
    maxDevices: whole(1, 50),
    invitationCodes: nullable(listOf(text(128))),
    freshSignInRequired: isBoolean,
    deletionWaitDays: whole(0),
    recentHours: whole(0),
    microsoftOffered: isBoolean,
  },
);
const setRules = record({ do: oneOf(['set-rules']), rules: areRules });

type Fault = Extract<Command, { readonly route: FaultyRoute }>;

interface Control {
  readonly rules: () => ServiceRules;
  readonly now: () => number;
  command(command: Command): void;
  /** What was asked for the next request of the route. */
  takeFault(route: FaultyRoute): Fault | null;
  /** How many faults still wait for their request. */
  faultsLeft(): number;
}

export function control(
  entries: readonly AccountEntry[],
  usualRules: ServiceRules,
  systemNow: () => number,
): Control {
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

  return Object.freeze<Control>({
    rules: () => rules,
    now,
    command(command) {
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
        else account.state = command.do === 'suspend' ? 'suspended' : 'active';
        // No session outlives a suspension.
        if (command.do === 'restore')
          for (const computer of account.computers) computer.chain = null;
      }
    },
    faultsLeft: routeFaults.left,
    takeFault: routeFaults.take,
  });
}
