/*
 * Gives a test its own following computer in a temporary folder, and closes the feed when the test
 * ends, passed or failed.
 */
import { onTestFinished } from 'vitest';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { followingComputer } from './following-computer.ts';

/** The same for one test. */
export async function followedFeed(options?: Parameters<typeof followingComputer>[1]) {
  const computer = await followingComputer(await temporaryFolder(), options);
  onTestFinished(computer.feed.close);
  return computer;
}
