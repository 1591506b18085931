/*
 * Tests how the parts of a workspace are started, asked for first-run notices and used to clean
 * output lines. Small fake parts misbehave on purpose, by rejecting, throwing or never answering,
 * and the tests check that the other parts still do their work and what the log says. `make` puts
 * the parts into a core whose other pieces are nearly empty, and `registry` plays the channels
 * through which pages call.
 */
import { expect, it, vi } from 'vitest';
import type { LocalWorkspaceAccess } from '../../../../src/main/local/access/workspace-access.ts';
import {
  applicationCore,
  type Workspace,
} from '../../../../src/main/local/application/application-core.ts';
import type { ApplicationOptions } from '../../../../src/main/local/application/application-options.ts';
import {
  runningParts,
  scrubbedByParts,
} from '../../../../src/main/local/application/workspace/running-parts.ts';
import type { Part } from '../../../../src/main/local/parts/part.ts';
import type { ChannelEvent } from '../../../../src/platform/channels.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { applicationOptions } from './application-options.ts';

function make(parts: readonly Part[], changes: Partial<ApplicationOptions> = {}) {
  const log: string[] = [];
  const clock = manualClock();
  const options = applicationOptions({ clock, log: line => log.push(line), ...changes });
  // The core is told that the application is not stopping, so nothing in these tests ends early
  // for that reason.
  const core = applicationCore(options, () => false);
  core.made.workspace = { parts, client: {} } as unknown as Workspace;
  core.made.access = {} as LocalWorkspaceAccess;
  return { running: runningParts(core), store: core.store, clock, log };
}

/** The platform's registry, which takes one handler for each channel. */
function registry() {
  const handlers = new Map<string, (event: ChannelEvent, ...values: unknown[]) => unknown>();
  const channels: ApplicationOptions['channels'] = {
    handle(channel, answer) {
      // Makes a double registration visible: a second start passes only if the same channel is not
      // registered again while it is still held.
      if (handlers.has(channel)) throw new Error('This channel is answered already.');
      handlers.set(channel, answer);
      // Only this function frees the channel, so `size` falls to zero only if each registration
      // was undone.
      return () => void handlers.delete(channel);
    },
  };
  const call = (channel: string) => handlers.get(channel)?.({} as ChannelEvent, 'given');
  return { channels, call, size: () => handlers.size };
}

it('a page call reaches the handler of the latest start, unless the lock keeps it out', async () => {
  const { channels, call, size } = registry();
  let starts = 0;
  let isLocked = false;
  // Stands before "mail" in the list, so an answer from "mail" shows that one failed start does
  // not hold up the parts after it.
  const stuck = { name: 'stuck', start: () => Promise.reject(new Error('stuck')) };
  const mail: Part = {
    name: 'mail',
    start({ handle }) {
      starts += 1;
      // Copied for this start, since `starts` goes on counting. A handler left over from the first
      // start would answer "given to start 1".
      const start = starts;
      handle('open', (_, given) => `${given} to start ${start}`);
    },
  };
  const { running, log } = make([stuck, mail], {
    channels,
    hooks: { refusesPageCall: () => isLocked },
  });
  await running.start();
  await running.start();
  expect(call('kelvora-local-part:mail:open')).toBe('given to start 2');
  // Changed after both starts, so the hook has to be asked at each call and not once at
  // registration.
  isLocked = true;
  expect(call('kelvora-local-part:mail:open')).toBeUndefined();
  expect(log).toEqual(Array(2).fill('part stuck did not start'));
  running.stopAnswering();
  expect(size()).toBe(0);
});

it('a new installation says what its parts tell it in time, where there is a sentence', async () => {
  const told = (name: string, firstRunNotices: () => unknown) =>
    ({ name, firstRunNotices }) as Part;
  const parts = [
    told('silent', () => new Promise(() => {})),
    told('broken', () => {
      throw new Error('broken');
    }),
    told('mail', () => [7, 'two words', 'device-removed', 'device-removed', 'noSuchSentence']),
  ];
  const { running, store, clock, log } = make(parts);
  // Not awaited yet: "silent" never answers, so the collection can end only when the clock passes
  // the time limit.
  const collected = running.collectFirstRunNotices(parts);
  await clock.advance(5_000);
  await collected;
  // Of the five values from "mail" one is left: 7 and "two words" are dropped without a log line,
  // the repeated "device-removed" counts once, and "noSuchSentence" is logged. The log keeps the
  // order of the parts, although "silent" is the one that uses up the whole time.
  expect(store.current().firstRunNotices).toEqual(['device-removed']);
  expect(log).toEqual([
    'part silent: its first-run notices came too late',
    'part broken: its first-run notices could not be read',
    'part mail: a first-run notice without a sentence: noSuchSentence',
  ]);
});

it('a line that one part cannot clean is withheld whole', () => {
  const without = (name: string, secret: string): Part => ({
    name,
    scrubOutputLine: line => line.replace(secret, '*'),
  });
  const parts = [without('a', 'one'), { name: 'b' }, without('c', 'two')];
  // The parts clean in turn: "a" makes "* two three" of the line, "b" has no cleaner and is passed
  // over, and "c" makes "* * three".
  expect(scrubbedByParts(parts, 'one two three')).toBe('* * three');
  // The line given to this part holds neither secret, yet it is withheld: after a failed cleaning
  // nobody can tell what is still in it.
  const broken = { name: 'd', scrubOutputLine: vi.fn().mockThrow(new Error('broken')) };
  expect(scrubbedByParts([...parts, broken], 'three')).toBe('[a line was withheld]');
});
