import type { RequestListener } from 'node:http';
import { join } from 'node:path';
import { beforeAll } from 'vitest';
import type { PageModuleMaker } from '../../src/main/page-gate/page-modules.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { RADIO_STREAM_PATH } from '../../src/shared/contracts/radio.ts';
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts';
import { SHIPPED } from '../support/shipped.ts';
import { pressOn, writeOn } from './page-acts.ts';
import { playedWorkspace } from './played-workspace.ts';
import { realViews } from './real-views.ts';

interface WorkspacePageOptions {
  readonly language?: InterfaceLanguage;
  /** What the main side answers at the door of the page's own host. */
  readonly streams?: RequestListener;
}

/** The workspace's own page in a true window, over a backend in memory that holds so many notes. */
export async function workspacePage(
  notes: number,
  modules: readonly PageModuleMaker[],
  { language, streams }: WorkspacePageOptions = {},
) {
  const workspace = playedWorkspace(notes, language);
  const real = await realViews({
    answer(request, response) {
      const isStream = request.url?.startsWith(RADIO_STREAM_PATH);
      (isStream && streams ? streams : workspace.listener)(request, response);
    },
    follow: workspace.follow,
    bridge: join(SHIPPED, 'page-bridge.js'),
    modules,
  });
  const page = () => real.main().page;
  beforeAll(() => page().load(`${LOCAL_ORIGIN}/desktop`));

  const press = (selector: string, on = page()) => pressOn(on, selector);
  const write = (selector: string, text: string, on = page()) => writeOn(on, selector, text);
  return {
    ...real,
    workspace,
    press,
    write,
    /** Shows a page of the played site in the browser on the desk. */
    async browse(path: string, host?: string) {
      await press('nav [title=Browser]');
      await write('.tools input', real.site.url(path, host));
      await page().run('document.querySelector(".tools form").requestSubmit()');
    },
  };
}
