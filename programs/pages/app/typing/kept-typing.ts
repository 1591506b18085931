import { succeeds } from '../../../../src/shared/guarded.ts';
import { serialQueue } from '../../../../src/shared/queues.ts';
import {
  type Guarded,
  isInstant,
  listOf,
  record,
  text,
} from '../../../../src/shared/strict-read.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import { TYPING_FILE } from '../../../shared/desk.ts';
import { isRecent, lastFitting, readRemembered } from '../remembered.ts';
import type { Workspace } from '../workspace.ts';
import { isTypedText, type TypedChanges, typedChanges } from './typed-changes.ts';

export type KeptTyping = ReturnType<typeof keptTyping>;

const isMemory = listOf(record({ id: text(40), typedAt: isInstant, typed: isTypedText }));

/** No more than this is lost when the computer fails: all of it is written anew each time. */
const MOST_UNKEPT_MS = 3_000;

interface KeptTypingPorts {
  readonly files: Pick<Workspace['files'], 'read' | 'write'>;
  readonly others: Pick<BroadcastChannel, 'postMessage' | 'onmessage'>;
  readonly clock: Clock;
}

/** What was typed in the notes: whoever is locked out after a slip can still take it back. */
export function keptTyping({ files, others, clock }: KeptTypingPorts) {
  /** By the notes' ids, the last one last. */
  const texts = new Map<string, { readonly typedAt: string; readonly changes: TypedChanges }>();
  const inFile = serialQueue();
  const unkept = new Set<string>();
  let wasRead = false;

  function take({ id, typedAt, typed }: Guarded<typeof isMemory>[number]) {
    texts.delete(id);
    texts.set(id, { typedAt, changes: typedChanges(clock, typed) });
  }
  // A note goes on in another window, and comes back from there.
  others.onmessage = ({ data }) => {
    for (const one of isMemory(data) ? data : []) if (!unkept.has(one.id)) take(one);
  };

  async function begin() {
    const last = await readRemembered(files, TYPING_FILE, clock);
    const now = [...texts];
    texts.clear();
    for (const one of isMemory(last) ? last : []) if (isRecent(one.typedAt, clock)) take(one);
    for (const [id, one] of now) texts.set(id, one);
    wasRead = true;
    void keep();
  }
  void begin();

  async function keep() {
    // Another window may know more of what nobody has touched here.
    if (unkept.size === 0 || !wasRead) return;
    const all = Array.from(texts, ([id, { typedAt, changes }]) => ({
      ...{ id, typedAt },
      typed: changes.now(),
    }));
    others.postMessage(all.filter(({ id }) => unkept.has(id)));
    unkept.clear();
    const write = () => files.write(TYPING_FILE, new Blob([JSON.stringify(lastFitting(all))]));
    await inFile.run(() => succeeds(write()));
  }

  return Object.freeze({
    /** For whoever is about to change that note. */
    in(id: string): TypedChanges {
      const changes = texts.get(id)?.changes ?? typedChanges(clock);
      texts.delete(id);
      texts.set(id, { typedAt: new Date(clock.now()).toISOString(), changes });
      if (unkept.size === 0) clock.after(MOST_UNKEPT_MS, () => void keep());
      unkept.add(id);
      return changes;
    },
    /** An empty one may have been emptied by a slip. */
    has(id: string): boolean {
      const { done = [], undone = [] } = texts.get(id)?.changes.now() ?? {};
      return done.length + undone.length > 0;
    },
    keep,
  });
}
