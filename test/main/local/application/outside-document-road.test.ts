/*
 * Checks that a document opened in an outside editor finds its way back into the workspace when it
 * is saved during a cover, a lock or a complete stop. The page keeps and opens the document over
 * HTTPS, the test writes to the working copy as an editor would, and the page is then asked until
 * it holds the new content. The file is opened outside once, and its path is used through both
 * starts.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { request } from 'node:https';
import { buffer } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { createFilesPart } from '../../../../src/main/local/cloud-files/files-part.ts';
import { createWorkingCopies } from '../../../../src/main/local/office/working-copies.ts';
import { fileConnectionsPart } from '../../../../src/main/local/parts/application-parts.ts';
import { createPageGate } from '../../../../src/main/page-gate/page-gate.ts';
import { firstRun, PIN } from '../../../support/first-run.ts';
import { installation, type Run } from './running-application.ts';

/**
 * One id for both starts, so that the page of the second run asks for the document the first one
 * kept.
 */
const id = randomUUID();

/** The workspace's page, as it keeps, opens and reads the one document. */
function pageOf(run: Run) {
  // Reads the whole body before judging the status, so the answer is used up even when the check
  // fails.
  async function ask(method: string, path: string, body = '') {
    const call = request({ ...run.asPage(), method, path }).end(body);
    const [answer] = await once(call, 'response');
    const content = String(await buffer(answer));
    expect(answer.statusCode).toBeLessThan(300);
    return content;
  }
  return {
    // The content goes first and its entry second, so the entry does not name a file that has yet
    // to arrive.
    async keep(content: string) {
      const kept = { id, name: 'Plan.docx', size: content.length };
      await ask('PUT', `/ws/files/${id}`, content);
      await ask('PUT', `/ws/kept/${id}`, JSON.stringify({ ...kept, keptAt: new Date(0) }));
    },
    openOutside: () => ask('POST', `/ws/outside/${id}`, JSON.stringify({ act: 'open' })),
    // Asks repeatedly, since a save reaches the workspace some time after the write has ended.
    holds: (content: string) => expect.poll(() => ask('GET', `/ws/files/${id}`)).toBe(content),
  };
}

test('what is saved in an editor comes back, whatever the workspace did meanwhile', async () => {
  const computer = await installation();
  const opened: string[] = [];
  async function start() {
    // The part needs the gate while the application is still being started, but the application's
    // own page gate exists afterwards. The gate is therefore made first and connected below.
    const gate = createPageGate();
    const run = await computer.start({
      partFactories: [
        setup =>
          fileConnectionsPart(setup, {
            createFilesPart,
            localWorkingCopies: given =>
              createWorkingCopies({
                ...given,
                gate,
                // Notes the path instead of starting an editor. The list belongs to the test, not
                // to one start, so the path outlives a shutdown.
                openFile: async file => {
                  opened.push(file);
                  return '';
                },
                markFromInternet: async () => true,
              }),
          }),
      ],
    });
    gate.installLocalPageGate(run.application.pageGate());
    return { run, gate };
  }
  const unlock = async ({ application, shows }: Run) => {
    await shows('locked');
    await application.unlock(PIN);
    await shows(null);
  };
  // Writes to the first path noted, so the working copy must stay at that place through lock and
  // restart.
  const save = (content: string) => writeFile(opened[0] ?? '', content);

  const { run, gate } = await start();
  await firstRun(run);
  const page = pageOf(run);
  await page.keep('written in the workspace');
  await page.openOutside();
  // `save` needs the noted path, so the test waits for it before writing.
  await expect.poll(() => opened.length).toBe(1);
  await save('saved');
  await page.holds('saved');

  gate.beginCoverMode();
  // Written between the start and end of the cover, and looked for once it has ended.
  await save('saved while covered');
  gate.endCoverMode();
  await page.holds('saved while covered');

  await run.application.lockNow();
  // Nothing can be taken in while the workspace is locked; the change must be found after the
  // unlock.
  await save('saved while locked');
  await unlock(run);
  await pageOf(run).holds('saved while locked');

  await run.application.shutdown();
  // No program is there to notice this write, so the next start has to discover it from the file
  // itself.
  await save('saved while nothing ran');
  const next = await start();
  await unlock(next.run);
  await pageOf(next.run).holds('saved while nothing ran');
  // The second run must also follow later saves, although it did not open the document itself.
  await save('saved at last');
  await pageOf(next.run).holds('saved at last');
  // Nor does the log know what the person opened.
  expect([...run.log, ...next.run.log].join()).not.toContain('Plan');
});
