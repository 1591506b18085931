import { onTestFinished } from 'vitest';
import {
  type EngineFacade,
  type EngineKeySource,
  workerEngine,
} from '../../../src/main/local/engine/engine-facade.ts';
import { childProcessLauncher } from '../../../src/main/local/programs/child-process-launcher.ts';
import type { ProcessHandle } from '../../../src/main/local/programs/process-launcher.ts';
import type { BuiltEngine } from './built-engine.ts';
import { keysOf } from './workspace-fixture.ts';

export interface RunningEngine {
  readonly engine: EngineFacade;
  /** Ends the worker as a crash or a power cut would. */
  kill(): void;
}

/** The engine behind its true worker process, for one test. */
export async function runningEngine(built: BuiltEngine): Promise<RunningEngine> {
  const launcher = childProcessLauncher();
  let worker: ProcessHandle | null = null;
  const { engine, stop } = workerEngine(await built.load(), {
    launcher: {
      ...launcher,
      launch(record) {
        worker = launcher.launch(record);
        return worker;
      },
    },
    entry: built.worker,
    environment: {},
  });
  onTestFinished(stop);
  return { engine, kill: () => worker?.kill(true) };
}

export function keySource(installationKey: Uint8Array): EngineKeySource {
  return { readEngineKeys: () => keysOf(installationKey) };
}
