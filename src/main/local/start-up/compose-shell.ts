import type { LocalApplication } from '../application/local-application.ts';
import { composeApplication } from './compose-application.ts';
import { composeWindows } from './compose-windows.ts';
import { openGround, type ShellPorts } from './shell-ground.ts';

/**
 * Puts the running program together: a builder for each component, which takes those that stand
 * before it. What a component needs of a later one it is given as a question to ask once both run.
 */
export async function composeShell(ports: ShellPorts): Promise<LocalApplication> {
  const ground = await openGround(ports);
  const application = composeApplication(ground, { mainWindow: () => mainWindow });
  ground.gate.installLocalPageGate(application.pageGate());
  const { mainWindow, quitting } = composeWindows(ground, { application });
  ports.quitRoad.bind(application, quitting, ground.pageDesktop.stores);
  return application;
}
