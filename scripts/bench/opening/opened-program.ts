import { openProgram, until } from '../../../test/window/opened-program.ts';
import { openOutsideSite } from '../../../test/window/outside-site.ts';
import { BUILD } from '../../build.mjs';

/** The whole program with its workspace open, and a site for it to visit. */
export async function openProgramWithSite(folder: string) {
  const site = await openOutsideSite();
  const { program, desktop, workspace } = await openProgram({
    build: BUILD,
    folder,
    ways: site,
    prepare: site.trustIn,
    admitsPeer: site.admitsPeer,
    // It ends with this process.
    whenOver: () => {},
  });
  return {
    program,
    workspace,
    /** The workspace shows a page from outside. */
    async showOutsidePage() {
      const bounds = { x: 100, y: 100, width: 800, height: 500, visible: true };
      const view = { id: 'bench', url: site.url('/links'), visible: true, bounds };
      const page = await workspace();
      await page.run(`kelvora.managedBrowser.create(${JSON.stringify(view)}); 0`);
      await until(() => desktop.pages.all().some(({ title }) => title() === 'Links'));
    },
  };
}
