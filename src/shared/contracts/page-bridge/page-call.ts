/**
 * What pages can do is said by rows, of which the pages' bridge, its type and the door on the main
 * side are made:
 *
 *     getSystemIdleTime: workspace.asks<() => number>('system:get-idle-time').othersGet(0),
 *     setPipAlwaysOnTop: workspace.sends<[id: string, flag: boolean]>('pip:set-always-on-top', 2),
 *     onDNDChange: hears<boolean>('dnd:changed'),
 *
 * The number says how many values go on: a page may give more, as a click gives its event. Where it is
 * `shaped`, a function in `src/page-bridges` stands between the page and the main side.
 */
export interface PageCall<Member = unknown, Takes = unknown> extends Row<Member, Takes> {
  readonly way: 'request' | 'send' | 'read';
  readonly from: Caller;
  /** The answer to those who may not call; an error fails their call. */
  readonly others: unknown;
}

/** The workspace's own page alone, its panels in windows of their own too, or every page. */
export type Caller = 'workspace' | 'panels' | 'anybody';

/** What the main side tells pages. */
export interface PageNews<Value = unknown, Takes = unknown> extends Row<PageEvent<Value>, Takes> {
  readonly way: 'event';
  /** What is heard there comes as false, and at `channel` as true. */
  readonly no?: string;
}

/** Adds a listener and answers what removes it again. */
export type PageEvent<Value = void> = (hear: (value: Value) => void) => () => void;

interface Row<Member, Takes> {
  readonly channel: string;
  readonly takes: Takes;
  readonly [MEMBER]?: Member;
}
declare const MEMBER: unique symbol;

export const workspace = callsFrom('workspace');
export const panels = callsFrom('panels');
export const anybody = callsFrom('anybody');

/** For rows that answer all others alike; by itself a row gives them undefined. */
export function callsFrom(from: Caller, others?: unknown): Calls {
  const by =
    (way: PageCall['way']) =>
    (channel: string, takes: unknown = 0) => {
      const row = { way, channel, takes, from, others };
      return { ...row, othersGet: (others: unknown) => ({ ...row, others }) };
    };
  return {
    asks: by('request'),
    sends: by('send'),
    reads: channel => by('read')(channel, 'shaped'),
  } as Calls;
}

export function hears<Value = void>(channel: string): PageNews<Value, 1>;
export function hears<Value = void>(channel: string, takes: 'shaped'): PageNews<Value, 'shaped'>;
export function hears(channel: string, takes: unknown = 1) {
  return { way: 'event', channel, takes };
}

export function hearsEither(yes: string, no: string): PageNews<boolean, 1> {
  return { ...hears(yes), no };
}

interface Calls {
  /** The page gets a promise of the answer. */
  asks<Call extends Any>(channel: string, ...takes: Count<Parameters<Call>>): Asked<Call, number>;
  asks<Call extends Any>(channel: string, takes: 'shaped'): Asked<Call, 'shaped'>;
  sends<Values extends unknown[] = []>(
    channel: string,
    ...takes: Count<Values>
  ): PageCall<(...values: Values) => void, number>;
  sends<Values extends unknown[] = []>(
    channel: string,
    takes: 'shaped',
  ): PageCall<(...values: Values) => void, 'shaped'>;
  /** The page waits for the answer, which the bridge makes a member of. */
  reads<Member>(channel: string): PageCall<Member, 'shaped'>;
}

type Any = (...values: never[]) => unknown;
type Count<Values extends readonly unknown[]> = Required<Values>['length'] extends 0
  ? []
  : [takes: Required<Values>['length']];

interface Asked<Call extends Any, Takes>
  extends PageCall<(...values: Parameters<Call>) => Promise<ReturnType<Call>>, Takes> {
  othersGet(
    answer: Takes extends 'shaped' ? unknown : ReturnType<Call> | Error,
  ): PageCall<(...values: Parameters<Call>) => Promise<ReturnType<Call>>, Takes>;
}

/** What pages find for these rows; whatever else stands among them goes as it is. */
export type Bridge<Rows> = {
  readonly [Name in keyof Rows]: Rows[Name] extends Row<infer Member, unknown>
    ? Member
    : Rows[Name] extends object
      ? Bridge<Rows[Name]>
      : Rows[Name];
};

/** Those members of it for which the bridge has functions of its own. */
export type Shaped<Rows> = {
  readonly [Name in keyof Rows as Rows[Name] extends Row<unknown, infer Takes>
    ? Takes extends 'shaped'
      ? Name
      : never
    : Rows[Name] extends object
      ? keyof Shaped<Rows[Name]> extends never
        ? never
        : Name
      : never]: Rows[Name] extends Row<infer Member, unknown> ? Member : Shaped<Rows[Name]>;
};
