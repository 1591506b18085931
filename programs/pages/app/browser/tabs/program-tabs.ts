import type { PageBridge } from '../../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { Desk } from '../../desk/desk.ts';
import { hearProgram } from '../../hear-program.ts';
import { openOutside } from '../own-programs.ts';
import { openTabs, type TabsPorts } from './tabs.ts';

/** The tabs of one window, where the program also opens what it wants to be seen. */
export function programTabs(program: PageBridge, desk: Desk, partition?: TabsPorts['partition']) {
  const tabs = openTabs({
    browser: program.managedBrowser,
    zoom: program.display.getZoomFactor,
    openOutside: openOutside(program),
    ...{ desk, partition },
  });
  hearProgram(program, desk, tabs);
  return tabs;
}
