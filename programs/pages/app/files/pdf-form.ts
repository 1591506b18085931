import { listenerList } from '../../../../src/shared/listeners.ts';
import { within } from '../../../../src/shared/timers.ts';

interface OpenForm {
  readonly frame: HTMLIFrameElement;
  readonly keep: (content: Blob) => Promise<void>;
}

/** While the viewer comes, it hears nothing. */
const AGAIN_MS = 200;
const MOST_ASKED = 25;
/** A large file on a busy computer takes its time. */
const MOST_SAVING_MS = 30_000;

const NOTHING = Promise.resolve();

/** `kept`: what was handed over last, which `digest` tells from all else. */
let open: (OpenForm & { digest: string; kept: Promise<void> }) | null = null;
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
    const become = (next: typeof open) => {
      open = next;
      changed.tell();
    };
    const opened = { ...form, digest: '', kept: NOTHING };
    become(opened);
    return () => open === opened && become(null);
  },
  /** Ends once the viewer has handed it over; `kept` ends once the workspace has it. */
  async take(): Promise<{ readonly kept: Promise<void> }> {
    const form = open;
    const content = form && (await writtenIn(form));
    if (!content) return { kept: form?.kept ?? NOTHING };
    // Once something was written, the viewer hands it over each time.
    const digest = String(new Uint8Array(await crypto.subtle.digest('SHA-256', content)));
    if (digest !== form.digest) {
      form.digest = digest;
      form.kept = form.keep(new Blob([content], { type: 'application/pdf' }));
    }
    return { kept: form.kept };
  },
});

async function writtenIn({ frame }: OpenForm): Promise<ArrayBuffer | null> {
  const viewer = frame.contentWindow?.[0];
  if (!viewer) return null;
  let isHeard = false;
  let hear = (_: MessageEvent) => {};
  const answer = new Promise<unknown>(resolve => {
    hear = ({ data }) => {
      if (data === 'heard') isHeard = true;
      else resolve(data?.file);
    };
  });
  for (let asked = 0; !isHeard && asked < MOST_ASKED; asked += 1) {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = hear;
    viewer.postMessage({ type: 'written' }, '*', [port2]);
    await within(answer, AGAIN_MS);
  }
  const told = await within(answer, isHeard ? MOST_SAVING_MS : 0);
  return told.end === 'done' && told.value instanceof ArrayBuffer ? told.value : null;
}
