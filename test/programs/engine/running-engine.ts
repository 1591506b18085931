/*
 * Starts the engine in its own process for a test and gives the test a way to kill that process.
 * The usual launcher is wrapped so that the handle of the launched worker stays within reach,
 * while all else passes through unchanged. The engine is stopped when the test finishes.
 */
import { onTestFinished } from 'vitest';
import {
  type EngineFacade,
  type EngineKeySource,
  workerEngine,
} from '../../../src/main/local/engine/engine-facade.ts';
import { engineWorkerEntry } from '../../../src/main/local/engine/engine-worker-client.ts';
import { childProcessLauncher } from '../../../src/main/local/programs/child-process-launcher.ts';
import type { ProcessHandle } from '../../../src/main/local/programs/process-launcher.ts';
import { SHIPPED_LAYOUT } from '../../support/shipped.ts';
import { keysOf } from './workspace-fixture.ts';

interface RunningEngine {
  readonly engine: EngineFacade;
  /** Ends the worker as a crash or a power cut would. */
  kill(): void;
}

/** The engine behind its true worker process, for one test. */
export async function runningEngine(): Promise<RunningEngine> {
  const launcher = childProcessLauncher();
  let worker: ProcessHandle | null = null;
  const { engineModule } = SHIPPED_LAYOUT;
  const { engine, stop } = workerEngine(await import(engineModule), {
    launcher: {
      ...launcher,
      launch(record) {
        // A later launch replaces the handle, so `kill` hits the newest worker. Before the first
        // launch it does nothing.
        worker = launcher.launch(record);
        return worker;
      },
    },
    entry: engineWorkerEntry(engineModule, process.platform),
    environment: {},
  });
  onTestFinished(stop);
  return { engine, kill: () => worker?.kill(true) };
}

export function keySource(installationKey: Uint8Array): EngineKeySource {
  // The keys are derived anew at each call.
  return { readEngineKeys: () => keysOf(installationKey) };
}
