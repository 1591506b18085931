import { expect, it } from 'vitest';
import { WINDOW_CHANNEL_PREFIX } from '../../src/shared/contracts/local-window-contract.ts';
import { wholeProgram } from '../support/whole-program.ts';

it('answers each call of a page that may not make it as it always did', async () => {
  const { desktop, host, log, answered, ...run } = await wholeProgram();
  await run.openWorkspace();

  async function opened(call: string) {
    const before = new Set(desktop.windows.all());
    const wanted = { id: 'one', title: 'Notes', route: '/notes' };
    expect(await run.fromWorkspace().request(call, wanted)).toMatchObject({ created: true });
    const window = desktop.windows.all().find(made => !before.has(made));
    if (window === undefined) throw new Error('No window was opened.');
    await expect.poll(window.page.url).toMatch(/notes$/);
    return host.from(window.page);
  }
  const panel = await opened('detached:open');
  const small = await opened('pip:open');

  const lines: string[] = [];
  for (const [channel, ways] of [...answered].sort(([a], [b]) => (a < b ? -1 : 1))) {
    // Cards have pages of their own, and every page may close its window.
    if (channel.startsWith(WINDOW_CHANNEL_PREFIX) || channel === 'window:close') continue;
    for (const way of ways) {
      const toldBefore = log.length;
      const ask = async (page: typeof panel) =>
        JSON.stringify(
          way === 'read' ? page.read(channel) : await page.request(channel, 7).catch(String),
        );
      if (way === 'send') small.send(channel, 7);
      const answer = way === 'send' ? '' : await ask(small);
      lines.push(`${way} ${channel} ${answer}`.trim());
      lines.push(
        ...log
          .slice(toldBefore)
          .filter(line => /^local-(shell|files)/.test(line))
          .map(line => `  logs ${line}`),
      );
      // Its card would end what the panel may ask.
      if (way === 'send' || channel === 'local-shell:open-account') continue;
      const panelAnswer = await ask(panel);
      if (panelAnswer !== answer) lines.push(`  a panel ${panelAnswer}`);
    }
  }
  await expect(`${lines.join('\n')}\n`).toMatchFileSnapshot('strangers.txt');
}, 60_000);
