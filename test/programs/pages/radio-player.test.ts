import { expect, it } from 'vitest';
import type { StreamNews } from '../../../programs/pages/app/radio/play-stream.ts';
import { openPlayer } from '../../../programs/pages/app/radio/player.ts';
import type { RadioNowPlaying, RadioTuneResult } from '../../../src/shared/contracts/radio.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { manualClock, settled } from '../../support/manual-clock.ts';

const ONE = { id: '00000000-0000-4000-8000-000000000001', name: 'One' };
const TWO = { id: '00000000-0000-4000-8000-000000000002', name: 'Two' };

/** A main side that answers each tune when the test says so, and what is heard of its streams. */
function radioRig() {
  const clock = manualClock();
  const tunes: ((answer?: RadioTuneResult) => void)[] = [];
  /** Tokens that nobody has given back. */
  const held = new Set<string>();
  /** By their addresses. */
  const streams = new Map<string, (news: StreamNews) => void>();
  const titles = listenerList<[RadioNowPlaying]>();
  let isOnline = true;
  const player = openPlayer({
    radio: {
      tune: () =>
        new Promise(resolve => {
          const token = `token ${tunes.length}`;
          tunes.push((answer = { ok: true, token, streamUrl: `stream of ${token}` }) => {
            if (answer.ok) held.add(token);
            resolve(answer);
          });
        }),
      stop: async token => void held.delete(token),
      onNowPlaying: titles.add,
    },
    playStream(url, hear) {
      streams.set(url, hear);
      return () => streams.delete(url);
    },
    isOnline: () => isOnline,
    clock,
  });
  return {
    ...{ player, clock, held, streams, titles },
    async answer(place: number, answer?: RadioTuneResult) {
      tunes[place]?.(answer);
      await settled();
    },
    tell: (news: StreamNews) => [...streams.values()].at(-1)?.(news),
    tuned: () => tunes.length,
    goOffline: () => {
      isOnline = false;
    },
  };
}

it('plays only what was chosen last, and holds no other stream', async () => {
  const { player, answer, held, streams, tell, tuned } = radioRig();
  player.play(ONE);
  player.play(TWO);
  player.play(ONE);
  expect(tuned()).toBe(3);
  await answer(2);
  tell('sounding');
  await answer(1);
  await answer(0, { ok: false, code: 'network' });
  expect([[...held], [...streams.keys()]]).toEqual([['token 2'], ['stream of token 2']]);
  expect(player.state()).toEqual({ is: 'playing', station: ONE, title: null });
  player.stop();
  expect([held.size, streams.size]).toEqual([0, 0]);
  expect(player.state()).toEqual({ is: 'stopped', station: ONE });
});

it('shows the titles of the stream that plays, and none of an earlier one', async () => {
  const { player, answer, titles, tell } = radioRig();
  player.play(ONE);
  await answer(0);
  titles.tell({ token: 'token 0', title: 'Before the sound' });
  tell('sounding');
  expect(player.state()).toMatchObject({ is: 'playing', title: 'Before the sound' });
  player.play(TWO);
  await answer(1);
  titles.tell({ token: 'token 0', title: 'Late' });
  expect(player.state()).toEqual({ is: 'tuning', station: TWO });
});

it.each<[StreamNews, number]>([
  ['ended', 0],
  ['waiting', 5_000],
])('looks for a station again that breaks amid its play (%s)', async (news, ms) => {
  const { player, clock, answer, tell, held, tuned } = radioRig();
  player.play(ONE);
  const breaks = async (place: number) => {
    await answer(place);
    tell('sounding');
    tell(news);
    await clock.advance(ms);
  };
  await breaks(0);
  expect([tuned(), held.size, player.state().is]).toEqual([2, 0, 'tuning']);
  await breaks(1);
  expect(tuned()).toBe(2);
  await clock.advance(3_000);
  // The network is still away.
  await answer(2, { ok: false, code: 'network' });
  await clock.advance(10_000);
  await answer(3);
  tell('sounding');
  await clock.advance(60_000);
  tell(news);
  await clock.advance(ms);
  expect([tuned(), held.size, player.state().is]).toEqual([5, 0, 'tuning']);
});

it('gives up a station that goes on breaking, or that the person has left meanwhile', async () => {
  const { player, clock, answer, tell, held, tuned } = radioRig();
  player.play(ONE);
  for (const place of [0, 1, 2, 3]) {
    await answer(place);
    tell('sounding');
    tell('ended');
    await clock.advance(10_000);
  }
  expect([tuned(), held.size]).toEqual([4, 0]);
  expect(player.state()).toEqual({ is: 'failed', station: ONE, problem: 'broken-off' });
  player.play(ONE);
  await answer(4);
  tell('sounding');
  tell('ended');
  await answer(5, { ok: false, code: 'network' });
  player.stop();
  await clock.advance(10_000);
  expect([tuned(), clock.waiting, player.state().is]).toEqual([6, 0, 'stopped']);
});

it('says why a station is not heard', async () => {
  const { player, clock, answer, tell, held, goOffline } = radioRig();
  const problem = () => player.state().is === 'failed' && player.state();
  player.play(ONE);
  await answer(0);
  tell('waiting');
  await clock.advance(14_000);
  expect(problem()).toBe(false);
  await clock.advance(1_000);
  expect(problem()).toMatchObject({ problem: 'silent' });
  player.play(ONE);
  await answer(1);
  tell('ended');
  expect(problem()).toMatchObject({ problem: 'unsupported-format' });
  player.play(ONE);
  await answer(2, { ok: false, code: 'network' });
  expect(problem()).toMatchObject({ problem: 'silent' });
  goOffline();
  player.play(ONE);
  await answer(3, { ok: false, code: 'network' });
  expect(problem()).toMatchObject({ problem: 'offline' });
  expect(held.size).toBe(0);
});
