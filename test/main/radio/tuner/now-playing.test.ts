import { expect, test } from 'vitest';
import { nowPlaying } from '../../../../src/main/radio/tuner/now-playing.ts';
import { manualClock } from '../../../support/manual-clock.ts';

const block = (title: string) => Buffer.from(`StreamTitle='${title}';\0\0`);

test('tells the newest title at most once a second, and none twice', async () => {
  const clock = manualClock();
  const told: (string | null)[] = [];
  const titles = nowPlaying(clock, title => told.push(title));
  titles.hear(block('One'));
  expect(told).toEqual(['One']);
  for (const title of ['Two', 'Three', 'Four']) {
    titles.hear(block(title));
    await clock.advance(300);
  }
  expect(told).toEqual(['One']);
  await clock.advance(100);
  expect(told).toEqual(['One', 'Four']);
  await clock.advance(1000);
  titles.hear(block('Four'));
  await clock.advance(1000);
  titles.hear(block(''));
  expect(told).toEqual(['One', 'Four', null]);
  titles.hear(block('Five'));
  titles.end();
  titles.hear(block('Six'));
  await clock.advance(5000);
  expect(told).toEqual(['One', 'Four', null]);
  expect(clock.waiting).toBe(0);
});
