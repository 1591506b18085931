import { listenerList } from '../../../../src/shared/listeners.ts';
import { within } from '../../../../src/shared/timers.ts';

interface OpenForm {
  readonly frame: HTMLIFrameElement;
  readonly keep: (content: Blob) => Promise<void>;
}

/** While the viewer comes, it hears nothing. */
const AGAIN_MS = 200;
const MOST_ASKED = 25;
const NOTHING = Promise.resolve();

let open: OpenForm | null = null;
const changed = listenerList();

/**
 * What the person writes into a form in a PDF file: the engine's viewer alone has it, and it goes with
 * the frame. Whoever takes the file away, or goes by what stands in it, first asks for it here.
 */
export const pdfForm = Object.freeze({
  isOpen: () => open !== null,
  onChange: changed.add,
  /** Answers how to forget it. */
  open(form: OpenForm): () => void {
    const become = (next: OpenForm | null) => {
      open = next;
      changed.tell();
    };
    become(form);
    return () => open === form && become(null);
  },
  /** Ends once the viewer has handed it over; `kept` ends once the workspace has it. */
  async take(): Promise<{ readonly kept: Promise<void> }> {
    const form = open;
    const content = form && (await writtenIn(form.frame));
    return { kept: content ? form.keep(content) : NOTHING };
  },
});

async function writtenIn({ contentWindow }: HTMLIFrameElement): Promise<Blob | null> {
  const viewer = contentWindow?.[0];
  if (!viewer) return null;
  let hear = (_: MessageEvent) => {};
  const answer = new Promise<MessageEvent>(resolve => {
    hear = resolve;
  });
  for (let asked = 0; asked < MOST_ASKED; asked += 1) {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = hear;
    viewer.postMessage({ type: 'written' }, '*', [port2]);
    const told = await within(answer, AGAIN_MS);
    if (told.end !== 'done') continue;
    const file: unknown = told.value.data?.file;
    return file instanceof ArrayBuffer ? new Blob([file], { type: 'application/pdf' }) : null;
  }
  return null;
}
