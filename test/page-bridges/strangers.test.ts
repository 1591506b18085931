/*
 * Runs the whole program and records what it answers to pages that may not make a call. `calls`
 * gathers the contract rows that a page can say, and each must have something that answers it. The
 * test then opens a panel and a small window from the workspace, and has them call the answered
 * channels with a value that no call takes. The answers and the log lines they cause become sorted
 * text, compared with a stored snapshot.
 */
import { expect, it } from 'vitest';
import { WINDOW_CHANNEL_PREFIX } from '../../src/shared/contracts/local-window-contract.ts';
import { wholeHtmlToPdf } from '../../src/shared/contracts/page-bridge/file-families.ts';
import { KELVORA_LOCAL } from '../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import { KELVORA } from '../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { PageCall } from '../../src/shared/contracts/page-bridge/page-call.ts';
import { workGuardAnswers } from '../../src/shared/contracts/page-bridge/shell-families.ts';
import { openExternalUnanswered } from '../../src/shared/contracts/page-bridge/window-families.ts';
import { isRecord } from '../../src/shared/strict-read.ts';
import { wholeProgram } from '../support/whole-program.ts';

/** Every row by which a page says something. */
function calls(rows: object): readonly PageCall[] {
  // A record without a `channel` is a group and is searched in turn. A row with a channel but no
  // `from` is not said by a page and is dropped.
  return Object.values(rows).flatMap(row => {
    if (!isRecord(row)) return [];
    if (!('channel' in row)) return calls(row);
    return 'from' in row ? [row as unknown as PageCall] : [];
  });
}
const BESIDE = { ...workGuardAnswers, wholeHtmlToPdf, openExternalUnanswered };
const CALLS = calls({ KELVORA, KELVORA_LOCAL, BESIDE });

it('answers every call, and those of a page that may not make it as it always did', async () => {
  const { desktop, host, log, answered, ...run } = await wholeProgram();
  await run.openWorkspace();
  // Comparing the unanswered rows with an empty list makes a failure name them.
  expect(CALLS.filter(({ channel, way }) => !answered.get(channel)?.has(way))).toEqual([]);

  async function opened(call: string) {
    // The request does not return the window, so it is found as the one that was not there before.
    const before = new Set(desktop.windows.all());
    const wanted = { id: 'one', title: 'Notes', route: '/notes' };
    expect(await run.fromWorkspace().request(call, wanted)).toMatchObject({ created: true });
    const window = desktop.windows.all().find(made => !before.has(made));
    if (window === undefined) throw new Error('No window was opened.');
    // The page must have reached its address first, since the main side judges a caller by its
    // page.
    await expect.poll(window.page.url).toMatch(/notes$/);
    return host.from(window.page);
  }
  const panel = await opened('detached:open');
  const small = await opened('pip:open');

  const lines: string[] = [];
  // Sorted by channel, so that the order in which handlers were set up cannot change the snapshot.
  // Keys of a map differ, so the comparison needs no case for equals.
  for (const [channel, ways] of [...answered].sort(([a], [b]) => (a < b ? -1 : 1))) {
    // Cards have pages of their own, and every page may close its window.
    if (channel.startsWith(WINDOW_CHANNEL_PREFIX) || channel === 'window:close') continue;
    for (const way of ways) {
      const toldBefore = log.length;
      // What no call takes, so that nothing goes out into the world.
      const ask = async (page: typeof panel) =>
        JSON.stringify(
          way === 'read' ? page.read(channel) : await page.request(channel, 7).catch(String),
        );
      // A send has no answer to wait for, so the snapshot notes who the contract row lets speak
      // instead.
      if (way === 'send') small.send(channel, 7);
      const row = CALLS.find(call => call.channel === channel && call.way === way);
      // Nothing that could be seen here tells who is heard.
      const answer = way === 'send' ? `from ${row?.from ?? 'anybody'}` : await ask(small);
      lines.push(`${way} ${channel} ${answer}`);
      // Taken before the panel asks, so these lines belong to the small window's call.
      const told = log.slice(toldBefore).filter(line => /^local-(shell|files)/.test(line));
      lines.push(...told.map(line => `  logs ${line}`));
      // Its card would end what the panel may ask.
      if (way === 'send' || channel === 'local-shell:open-account') continue;
      const panelAnswer = await ask(panel);
      // Written only where the two differ; a channel without this line answered both windows
      // alike.
      if (panelAnswer !== answer) lines.push(`  a panel ${panelAnswer}`);
    }
  }
  await expect(`${lines.join('\n')}\n`).toMatchFileSnapshot('strangers.txt');
});
