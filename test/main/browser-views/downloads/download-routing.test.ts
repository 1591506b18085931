import { existsSync, readdirSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, it } from 'vitest';
import { createDownloadRouting } from '../../../../src/main/browser-views/downloads/download-routing.ts';
import type { PageDelivery } from '../../../../src/main/main-window/workspace-page.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { fieldsOf } from '../../../../src/shared/strict-read.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const MIB = 1024 * 1024;
const STAGING = 'vimra-local-download-staging';

/** Downloads of an embedded page, and the workspace's page that gets them once it `opens`. */
async function routing() {
  const { desktop, host } = await testDesktop();
  const temporary = await temporaryFolder();
  const clock = manualClock();
  const { page } = desktop.windows.create({ width: 800, height: 600 });
  await page.load('https://workspace.test/');
  let isOpen = true;
  let waiting: PageDelivery[] = [];
  let isRefused = false;
  const rebuilds = listenerList();
  const log: string[] = [];
  desktop.sessions.on('created', session =>
    session.on('download', event => isRefused && event.preventDefault()),
  );
  const routed = createDownloadRouting({
    sessions: desktop.sessions,
    workspacePage: {
      deliver(delivery) {
        if (isOpen) delivery.send(page);
        else waiting.push(delivery);
        return isOpen;
      },
      onBeforeMainWindowRebuild: rebuilds.add,
    },
    temporaryFolder: temporary,
    clock,
    log: line => log.push(line),
  });
  routed.ensureDownloadRoutingForPartition('persist:browser');
  routed.ensureDownloadRoutingForPartition('persist:browser');
  const session = 1;
  let lastDownload = 0;

  return {
    ...{ desktop, host, clock, page, log, temporary },
    /** With the one that the page heard of last. */
    goOn() {
      const [last] = host.sentTo(page).at(-1)?.values ?? [];
      return routed.goOn(String(fieldsOf(last).id)) !== null;
    },
    begin(name: string) {
      lastDownload += 1;
      const download = lastDownload;
      const asked = { session, download, page: null, url: 'https://a.test/f', type: 'text/plain' };
      const path = host.question('session.download', { ...asked, name }) ?? '';
      return {
        path,
        progress: (received: number, total: number) =>
          host.fire('download.progress', { download, received, total }),
        end: (how: 'completed' | 'cancelled' | 'interrupted') =>
          host.fire('download.ended', { download, how }),
      };
    },
    close() {
      isOpen = false;
      rebuilds.tell();
    },
    open() {
      isOpen = true;
      for (const { send } of waiting.splice(0)) send(page);
    },
    refuse() {
      isRefused = true;
    },
    drop() {
      for (const { drop } of waiting) drop?.();
      waiting = [];
    },
    /** What the page heard, with its bytes counted. */
    heard: () =>
      host.sentTo(page).map(({ channel, values: [value] }) => {
        const { data, state, received, fileSize, offset } = value as Record<string, unknown>;
        const length = data instanceof Uint8Array ? data.length : undefined;
        const facts = { state, received, fileSize, offset, length };
        return [
          channel.replace('os:download-', ''),
          ...Object.values(facts).filter(fact => fact !== undefined),
        ];
      }),
  };
}

it('hands a file over in slices, with its end last, and removes it', async () => {
  const { begin, heard, host, page, clock } = await routing();
  const { path, progress, end } = begin('../CON.txt');
  progress(1, 2.5 * MIB);
  progress(2, 2.5 * MIB);
  await clock.advance(100);
  progress(3, 2.5 * MIB);
  progress(2.5 * MIB, 2.5 * MIB);
  writeFileSync(path, 'x'.repeat(2.5 * MIB));
  end('completed');
  await expect.poll(() => existsSync(path)).toBe(false);

  expect(heard()).toEqual([
    ['progress', 1],
    ['progress', 3],
    ['progress', 2.5 * MIB],
    ['slice', 2.5 * MIB, 0, MIB],
    ['slice', 2.5 * MIB, MIB, MIB],
    ['slice', 2.5 * MIB, 2 * MIB, MIB / 2],
    ['for-internal-save', 2.5 * MIB],
    ['complete', 'completed'],
  ]);
  expect(host.sentTo(page).at(-1)?.values[0]).toMatchObject({ filename: 'download-1' });
});

it('tells the next page of a download that stands still, and of none that is over', async () => {
  const { begin, heard, close, open } = await routing();
  const [still, over] = [begin('a.txt'), begin('b.txt')];
  still.progress(1, 9);
  over.progress(2, 9);
  over.end('interrupted');
  const before = heard().length;
  close();
  open();
  expect(heard().slice(before)).toEqual([['progress', 1]]);
});

it('goes on with one that broke off, but not once it has ended for good', async () => {
  const { begin, goOn } = await routing();
  const { end } = begin('a.txt');
  end('interrupted');
  expect(goOn()).toBe(true);
  end('interrupted');
  // As when browsing data is cleared.
  end('cancelled');
  expect(goOn()).toBe(false);
});

it('stops what is larger than the page can take, however late that is known', async () => {
  const { begin, heard, host, log } = await routing();
  const announced = begin('a.iso');
  announced.progress(1, 150 * MIB + 1);
  expect(host.asked('download.cancel')).toHaveLength(1);
  announced.end('cancelled');

  const silent = begin('b.iso');
  writeFileSync(silent.path, '');
  truncateSync(silent.path, 150 * MIB + 1);
  silent.end('completed');
  await expect.poll(() => heard()).toHaveLength(3);
  expect(heard()).toEqual([
    ['progress', 1],
    ['complete', 'blocked-too-large'],
    ['complete', 'blocked-too-large'],
  ]);
  expect([log, existsSync(silent.path)]).toEqual([
    ['[Download] Blocked oversized internal save'],
    false,
  ]);
});

it('keeps a file on the disk until there is a page for it, or never will be', async () => {
  const { begin, heard, close, open, drop } = await routing();
  close();
  const kept = begin('kept.txt');
  writeFileSync(kept.path, 'text');
  kept.end('completed');
  open();
  await expect.poll(() => heard().at(-1)).toEqual(['complete', 'completed']);

  close();
  const dropped = begin('dropped.txt');
  writeFileSync(dropped.path, 'text');
  dropped.end('completed');
  expect(existsSync(dropped.path)).toBe(true);
  drop();
  expect(existsSync(dropped.path)).toBe(false);
});

it('begins anew with the page that comes while the bytes cross', async () => {
  const { begin, heard, host, page } = await routing();
  const { path, end } = begin('a.txt');
  writeFileSync(path, 'x'.repeat(1.5 * MIB));
  host.reply('page.run', () => {
    host.reply('page.run', () => null);
    host.fire('page.started', { page: page.id, url: 'https://workspace.test/', load: null });
    return null;
  });
  end('completed');
  await expect.poll(() => existsSync(path)).toBe(false);
  expect(heard().map(([channel, , offset]) => [channel, offset])).toEqual([
    ['slice', 0],
    ['slice', 0],
    ['slice', MIB],
    ['for-internal-save', undefined],
    ['complete', undefined],
  ]);
});

it('calls a download interrupted when its file is gone', async () => {
  const { begin, heard, log } = await routing();
  begin('a.txt').end('completed');
  await expect.poll(() => heard()).toEqual([['complete', 'interrupted']]);
  expect(log).toEqual(['[Download] Failed to read temp file: ENOENT']);
});

it('tells the person of a file for which there is no place', async () => {
  const { begin, heard, temporary } = await routing();
  rmSync(temporary, { recursive: true });
  expect(begin('a.txt').path).toBe('');
  expect(heard()).toEqual([['complete', 'interrupted']]);
});

it('leaves alone what was refused before', async () => {
  const { begin, refuse, heard, temporary } = await routing();
  refuse();
  begin('a.txt').end('cancelled');
  expect([heard(), readdirSync(temporary)]).toEqual([[], []]);
});

it('finds a place though a neighbour has taken every name that can be known', async () => {
  const { begin, temporary } = await routing();
  for (const name of [STAGING, `${STAGING}-${process.getuid?.()}`]) {
    writeFileSync(join(temporary, name), '');
  }
  const { path } = begin('a.txt');
  expect(statSync(dirname(path)).mode & 0o777).toBe(0o700);
  // The system clears away what nobody has used for long.
  rmSync(dirname(path), { recursive: true });
  expect(existsSync(dirname(begin('b.txt').path))).toBe(true);
});
