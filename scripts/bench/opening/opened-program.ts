import type { Page } from '../../../src/platform/pages.ts';
import { openProgram, until } from '../../../test/window/opened-program.ts';
import { openOutsideSite } from '../../../test/window/outside-site.ts';
import { BUILD } from '../../build.mjs';

/** The whole program with its workspace open, and a site for it to visit. */
export async function openProgramWithSite(folder: string) {
  const site = await openOutsideSite();
  const { program, desktop, workspace, endHost } = await openProgram({
    build: BUILD,
    folder,
    ways: site.ways,
    prepare: site.trustIn,
    admitsPeer: site.admitsPeer,
    // It ends with this process.
    whenOver: () => {},
  });
  return {
    program,
    workspace,
    site,
    endHost,
    /** The workspace shows a page from outside, in place of the one before. */
    async showOutsidePage(path = '/links'): Promise<Page> {
      const bounds = { x: 0, y: 0, width: 600, height: 400, visible: true };
      const view = { id: 'bench', url: site.url(path), visible: true, bounds };
      const page = await workspace();
      await page.run(`kelvora.managedBrowser.create(${JSON.stringify(view)})`);
      return until(() => {
        // What it opened itself since is newer.
        const made = desktop.pages.all().filter(({ url }) => url().startsWith(view.url));
        return made.at(-1);
      });
    },
  };
}
