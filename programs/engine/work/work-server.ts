/*
 * Takes messages from a port, runs each piece of work under its own abort controller, and posts
 * progress and outcome back under the same id. Several may be under way at once. Cancelling only
 * sets a signal, which the work notices through its context.
 */
import { isDiskFull } from '../../../src/shared/atomic-file.ts';
import { codeOf } from '../../../src/shared/coded-error.ts';
import {
  ENGINE_WORK_MESSAGE,
  type EngineOperation,
} from '../../../src/shared/contracts/engine-work.ts';
import { given } from '../../../src/shared/given.ts';
import { wipe } from '../../../src/shared/secret-bytes.ts';
import { type Fields, isBytes, isRecord, oneOf } from '../../../src/shared/strict-read.ts';
import type { ParentPort } from '../../shared/parent-port.ts';
import { EngineError } from '../engine-error.ts';
import { OPERATIONS } from './operations.ts';
import { type WorkContext, workContext } from './work-context.ts';

/** Answers each piece of work on the port with one "done" or one "failed". */
export function serveEngineWork(port: ParentPort, exit: () => void): void {
  const running = new Map<unknown, AbortController>();

  const work = async (message: Fields) => {
    const cancel = new AbortController();
    // Registered before anything is awaited, so that a cancel message arriving next finds its
    // controller.
    running.set(message.id, cancel);
    // Work that arrives cancelled still goes through run: goOn throws there before the operation
    // starts, and the sender gets its "failed".
    if (message.cancelled === true) abort(cancel);
    const { id } = message;
    try {
      const context = workContext(cancel.signal, progress =>
        port.post({ type: ENGINE_WORK_MESSAGE.progress, id, ...progress }),
      );
      const result = await run(message, context);
      port.post({ type: ENGINE_WORK_MESSAGE.done, id, result });
    } catch (error) {
      port.post({ type: ENGINE_WORK_MESSAGE.failed, id, ...failureOf(error) });
    } finally {
      running.delete(id);
    }
  };

  port.onMessage(message => {
    if (!isRecord(message)) return;
    if (message.type === ENGINE_WORK_MESSAGE.work) void work(message);
    else if (message.type === ENGINE_WORK_MESSAGE.end) exit();
    else if (message.type === ENGINE_WORK_MESSAGE.cancel) {
      // No entry means that the work has already ended, and the cancel is dropped.
      const cancel = running.get(message.id);
      if (cancel) abort(cancel);
    }
  });
  // Whatever is under way may be broken off anywhere: the next run finds the workspace whole.
  port.onGone(exit);
}

async function run(message: Fields, context: WorkContext): Promise<object> {
  const { operation, secrets, settings } = message;
  if (!isOperation(operation) || !isRecord(secrets) || !isRecord(settings)) {
    throw new EngineError('LOCAL_ENGINE_REQUEST_INVALID');
  }
  try {
    await context.goOn();
    // Without this await, the finally block would wipe the secrets while the operation still uses
    // them.
    return await OPERATIONS[operation](settings, secrets, context);
  } finally {
    wipe(...Object.values(secrets).filter(isBytes));
  }
}

function failureOf(error: unknown): Fields {
  // Comes first, so that a disk that fills up midway gives the code that withinSpace uses, though
  // without its figures.
  if (isDiskFull(error)) return { code: 'LOCAL_ENGINE_NO_SPACE' };
  // Even a code of the file system (EACCES) tells the log more than none.
  return given({
    code: codeOf(error, null),
    space: error instanceof EngineError ? error.space : null,
  });
}

function abort(cancel: AbortController): void {
  // This reason is what throwIfAborted throws in goOn, so a cancellation reaches failureOf like
  // other errors.
  cancel.abort(new EngineError('LOCAL_ENGINE_CANCELLED'));
}

const isOperation = oneOf(Object.keys(OPERATIONS) as EngineOperation[]);
