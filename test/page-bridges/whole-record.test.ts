/*
 * Builds both records that a page receives over a played door, and checks what each member says to
 * the main side and what the page gets back. `members` flattens the nested records into dotted
 * paths; `called` and `heard` turn a member into one line of a snapshot. A second test lets the
 * main side fail and lists the members that hide it from the page. All of them read the door's
 * shared `said`, so it is emptied before each member is tried.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { createPageBridge } from '../../src/page-bridges/create-page-bridge.ts';
import { createLocalShellBridge } from '../../src/page-bridges/local-shell-bridge.ts';
import { BUILD_VALUES } from '../../src/shared/build-values.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { type PlayedDoor, playedDoor } from './played-door.ts';

const NEWS = { data: 'news' };

type Call = (...values: unknown[]) => unknown;
const isCall = (member: unknown): member is Call => typeof member === 'function';

/** Both records as the workspace's own page has them. */
function wholeRecord(answer: () => unknown) {
  vi.stubGlobal('window', { devicePixelRatio: 1 });
  onTestFinished(() => void vi.unstubAllGlobals());
  const door = playedDoor(answer);
  // The version is taken out and checked alone, so that a new one does not change the snapshot.
  const { version, ...kelvora } = createPageBridge(door.main, 'linux');
  expect(version).toBe(BUILD_VALUES.version);
  return {
    door,
    record: { kelvora, kelvoraLocal: createLocalShellBridge(LOCAL_ORIGIN, door.main) },
  };
}

it('gives the page each member with its channel, its values and its answer', async () => {
  const { door, record } = wholeRecord(() => 'answer');
  const lines: string[] = [];
  for (const [path, member] of members(record)) {
    // Sorted by shape and name: plain values are written as they are, names such as `.onSomething`
    // are tried as listeners, and the rest are called.
    if (!isCall(member)) lines.push(`${path} = ${member}`);
    else if (/\.on[A-Z]/.test(path)) lines.push(`${path}: ${heard(member, door)}`);
    else lines.push(`${path}: ${await called(member, door)}`);
  }
  await expect(`${lines.join('\n')}\n`).toMatchFileSnapshot('whole-record.txt');
});

it('lets a failure of the main side reach the page, but for the members that never reject', async () => {
  const { door, record } = wholeRecord(() => {
    // The played door throws this for a request or a read; a send never asks for an answer and so
    // cannot fail here.
    throw new Error('EXTERNAL_OPEN_DENIED');
  });
  const silent: string[] = [];
  for (const [path, member] of members(record)) {
    if (!isCall(member) || /\.on[A-Z]/.test(path)) continue;
    door.said.length = 0;
    // Null stands for a promise that was fulfilled and a text for one that was rejected.
    // `Promise.resolve` also takes members that return a plain value.
    const failure = await Promise.resolve(member('a')).then(() => null, String);
    // Whether a member makes a request shows only in what it said, so this is asked after the
    // call.
    if (door.said[0]?.[0] !== 'request') continue;
    if (failure === null) silent.push(path);
    else expect(failure).toBe('Error: EXTERNAL_OPEN_DENIED');
  }
  // The order is that of the records, so moving a member within its record changes this list too.
  // A member belongs here only if it turns a failure into an answer of its own.
  expect(silent).toEqual([
    'kelvora.openSavedToComputer',
    'kelvora.htmlToPdf',
    'kelvora.scanner.openInstallPage',
    'kelvora.radio.searchStations',
    'kelvoraLocal.offers.read',
    'kelvoraLocal.lockWhenIdle.read',
    'kelvoraLocal.lockWhenIdle.choose',
    'kelvoraLocal.mailAfterSignIn.read',
    'kelvoraLocal.mailAfterSignIn.decline',
  ]);
});

/**
 * Functions, null and plain values are leaves; other objects are walked, giving paths such as
 * `kelvora.radio.searchStations`. `flatMap` takes off one level of array, so a leaf is wrapped
 * twice to keep its pair together.
 */
function members(record: object, path = ''): [path: string, member: unknown][] {
  return Object.entries(record).flatMap(([name, member]) =>
    typeof member === 'object' && member !== null
      ? members(member, `${path}${name}.`)
      : [[`${path}${name}`, member]],
  );
}

/** What a member says to the main side when it is called with more values than any takes. */
async function called(member: Call, { said }: PlayedDoor) {
  said.length = 0;
  const answer = await member('a', 'b', 'c', 'd');
  const words = said.flat().map(word => (typeof word === 'string' ? word : JSON.stringify(word)));
  // A plain request hands back `answer`, and a plain send hands back undefined. Anything else was
  // changed on the way or made by the member, and is written after an arrow.
  const isPassedOn = answer === (said[0]?.[0] === 'request' ? 'answer' : undefined);
  return [...words, ...(isPassedOn ? [] : ['→', JSON.stringify(answer)])].join(' ');
}

/** Which events a listener hears, until it is removed, and what the page gets of each. */
function heard(member: Call, { said, tell }: PlayedDoor) {
  said.length = 0;
  const got: unknown[][] = [];
  const others: unknown[][] = [];
  const remove = member((...values: unknown[]) => got.push(values));
  // Read before the second listener is added, or channels that it subscribes to would be listed,
  // and told, twice.
  const channels = said.map(([, channel]) => channel);
  member((...values: unknown[]) => others.push(values));
  const tellAll = () => {
    for (const channel of channels) tell(channel, NEWS, 'more');
  };
  tellAll();
  if (!isCall(remove)) throw new Error('Nobody could stop listening.');
  remove();
  // Removing twice must do no harm, above all not to the second listener, which is still there.
  remove();
  tellAll();
  // The first round reaches both listeners and the second only the one that stayed, so it has
  // heard the same events twice over.
  expect(others).toEqual([...got, ...got]);
  // Plain passing on means one event with one value, the very object that was told; the `more`
  // sent with it must not reach the page.
  const isPassedOn = got.length === 1 && got[0]?.length === 1 && got[0][0] === NEWS;
  return ['hears', ...channels, ...(isPassedOn ? [] : ['→', JSON.stringify(got)])].join(' ');
}
