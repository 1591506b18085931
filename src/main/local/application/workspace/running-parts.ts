import { isDeepStrictEqual } from 'node:util';
import { safely } from '../../../../shared/guarded.ts';
import { listenerList } from '../../../../shared/listeners.ts';
import { text } from '../../../../shared/strict-read.ts';
import { hasSentence } from '../../../../shared/texts/sentence-for.ts';
import { within } from '../../../../shared/timers.ts';
import type { LocalAccessSnapshot } from '../../access/access-snapshot.ts';
import { type Part, type PartContext, partChannel } from '../../parts/part.ts';
import type { ApplicationCore } from '../application-core.ts';

const FIRST_RUN_NOTICES_WAIT_MS = 5_000;
const isNoticeCode = text(64, { pattern: /^[A-Za-z][A-Za-z0-9_:-]*$/ });

export type RunningParts = ReturnType<typeof runningParts>;

/** The parts while they run: what they hear, what they answer to pages, what they say at first. */
export function runningParts(core: ApplicationCore) {
  const { options, store, made, clock, log } = core;
  const snapshots = listenerList<[LocalAccessSnapshot]>();
  /** What takes back the answer of each channel. */
  const answered = new Map<string, () => void>();
  let lastTold: LocalAccessSnapshot | null = null;

  async function start(): Promise<void> {
    for (const part of made.workspace?.parts ?? []) {
      core.goOn();
      try {
        await part.start?.(contextOf(part));
      } catch {
        log(`part ${part.name} did not start`);
      }
    }
  }

  function contextOf(part: Part): PartContext {
    const { workspace, access } = made;
    if (!workspace || !access) throw new Error('Parts start after the workspace access.');
    const { client } = workspace;
    return Object.freeze({
      accessSnapshot: () => store.current().access,
      onAccessChange: (listener: (snapshot: LocalAccessSnapshot) => void) =>
        snapshots.add(listener),
      onLockStarted: access.onLockStarted,
      onBrowserEnded: access.onBrowserEnded,
      requestHostedStatement: access.requestHostedStatement,
      account: Object.freeze({ current: client.current, onChange: client.onChange }),
      handle(call, handler) {
        // The stop has taken the handlers away already.
        core.goOn();
        const channel = partChannel(part.name, call);
        // The whole start may run again in a run, and its handlers take the place of the old ones.
        answered.get(channel)?.();
        const takeBack = options.channels.handle(channel, (event, ...given) =>
          options.hooks?.refusesPageCall?.(event, channel) === true
            ? undefined
            : handler(event, ...given),
        );
        answered.set(channel, takeBack);
      },
    } satisfies PartContext);
  }

  /** The access tells a change at once, and the outcome that brought it says it again. */
  function tell(snapshot: LocalAccessSnapshot): void {
    if (isDeepStrictEqual(snapshot, lastTold)) return;
    lastTold = snapshot;
    snapshots.tell(snapshot);
  }

  function stopAnswering(): void {
    for (const takeBack of answered.values()) takeBack();
    answered.clear();
  }

  /** Asks each part what to tell the person of a new installation; nobody waits for it. */
  async function collectFirstRunNotices(parts: readonly Part[]): Promise<void> {
    for (const part of parts) {
      if (!part.firstRunNotices) continue;
      const codes = await noticesOf(part);
      const known = new Set(store.current().firstRunNotices);
      for (const code of codes.filter(isNoticeCode)) {
        if (hasSentence(code)) known.add(code);
        else log(`part ${part.name}: a first-run notice without a sentence: ${code}`);
      }
      if (known.size > store.current().firstRunNotices.length) {
        store.set({ firstRunNotices: Object.freeze([...known]) });
      }
    }
  }

  async function noticesOf(part: Part): Promise<readonly unknown[]> {
    try {
      const answer = Promise.resolve(part.firstRunNotices?.());
      const raced = await within(answer, FIRST_RUN_NOTICES_WAIT_MS, { clock });
      if (raced.end === 'done' && raced.value) return Array.isArray(raced.value) ? raced.value : [];
      log(`part ${part.name}: its first-run notices came too late`);
    } catch {
      log(`part ${part.name}: its first-run notices could not be read`);
    }
    return [];
  }

  return Object.freeze({
    operations: Object.freeze({
      windowChanged() {
        for (const part of made.workspace?.parts ?? []) {
          safely(() => part.notifyWindowChanged?.(), undefined);
        }
      },
    }),
    start,
    stopAnswering,
    collectFirstRunNotices,
    tell,
  });
}

/** Every part takes its own secrets out; one that cannot makes the whole line unsafe. */
export function scrubbedByParts(parts: readonly Part[], line: string): string {
  return safely(
    () => parts.reduce((text, part) => part.scrubOutputLine?.(text) ?? text, line),
    '[a line was withheld]',
  );
}
