import type { ManagedBrowserBounds } from '../../../../src/shared/contracts/page-bridge/managed-browser.ts';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { KeyPress } from '../../../../src/shared/key-press.ts';
import { areAlike } from '../../../../src/shared/record-of.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { shownAs } from '../../../shared/shown-files.ts';
import { type FilePageReport, reportIn } from './file-page-reports.ts';
import type { KeptFile } from './kept-files.ts';

interface FileViewPorts {
  readonly program: Pick<PageBridge, 'managedBrowser' | 'display'>;
  readonly file: KeptFile;
  /** In seconds: a film waits there. Undefined if it plays by itself. */
  readonly from: number | undefined;
  readonly onReport: (report: Exclude<FilePageReport, 'escape'>) => void;
  /** Called with each key for which the file's page has no use. */
  readonly onPress: (press: KeyboardEventInit) => void;
  /** Called when the user clicks into the file's page. */
  readonly onFocus: () => void;
}

export type FileView = ReturnType<typeof openFileView>;

/** As in `look.css`. The program draws them before the file's page has any style. */
const [GROUND, PAPER] = ['#f5f2ec', '#ffffff'];
/** A view still reports the keys that were pressed in it this long after it was closed. */
const LAST_KEYS_MS = 300;
/** A page that responds again after printing is reported within this time. */
const RECOVERY_MS = 10_000;

/**
 * Shows a file in a page of its own above the workspace's page, because a hostile file can block or
 * crash the process that shows it.
 */
export function openFileView(ports: FileViewPorts) {
  const { file, from, onReport } = ports;
  const { managedBrowser: browser, display } = ports.program;
  const id = `file.${crypto.randomUUID()}`;
  let box: ManagedBrowserBounds | null = null;
  let isCreated = false;
  let isClosed = false;
  let isReady = false;
  let isHanging = false;
  let isPrinting = false;
  let zoom = 1;
  let wantsKeyboard = false;
  let hasKeyboard = false;
  let isPressed = false;
  const { as } = shownAs(file.name);
  const plays = as === 'sound' || as === 'film';

  /**
   * Whatever goes wrong with a view is reported by its events. After a lock no call is answered.
   */
  const order = (call: Promise<unknown>) => void call.catch(() => {});

  const stopListening = browser.onEvent(event => {
    if (event.id !== id) return;
    const report = event.type === 'navigated' ? reportIn(event.url) : null;
    if (event.type === 'press') ports.onPress(eventOf(event.press));
    if (report === 'escape') ports.onPress({ key: 'Escape' });
    if (isClosed) return;
    if (report !== null && report !== 'escape') onReport(report);
    if (event.type === 'ready') {
      isReady = true;
      giveKeyboard();
    }
    if (event.type === 'responsive-state') {
      isHanging = !event.responsive;
      giveUpIfHanging();
    }
    // It may have been closed because it took too much memory.
    if (event.type === 'crashed') onReport('notShown');
    if (event.type === 'focused') {
      hasKeyboard = true;
      ports.onFocus();
    }
  });

  function create(bounds: ManagedBrowserBounds | null) {
    isCreated = true;
    zoom = display.getZoomFactor();
    const place = { visible: bounds !== null, ...(bounds && { bounds }) };
    const { name, size } = file;
    const background = ['picture', 'film'].includes(as) ? GROUND : PAPER;
    const shown = { id: file.id, name, size, background, ...(from !== undefined && { from }) };
    browser.create({ id, file: shown, zoomFactor: zoom, ...place }).then(
      ({ success }) => success || isClosed || onReport('notShown'),
      () => {},
    );
  }

  /** The page does not respond either while it lays out a long text for the printer. */
  function giveUpIfHanging() {
    if (isHanging && !isPrinting && !isClosed) onReport('notShown');
  }

  async function print() {
    isPrinting = true;
    // Nobody knows how long the user looks for a printer.
    await browser.print(id, {}).catch(() => {});
    isPrinting = false;
    systemClock.after(RECOVERY_MS, giveUpIfHanging);
  }

  function giveKeyboard() {
    // Until the file is loaded, which may take for ever, the workspace's page hears Escape and
    // other keys.
    if (!wantsKeyboard || !isReady || box === null) return;
    wantsKeyboard = false;
    const { activeElement: focused } = document;
    const isBox = focused instanceof HTMLElement && focused.matches('.view-box');
    // The user may have opened a menu meanwhile, which needs the keyboard.
    if (!isBox && focused !== document.body) return;
    // Otherwise the box would take the keyboard again as soon as the user presses a button next to
    // it.
    if (isBox) focused.blur();
    order(browser.focus(id, isPressed));
    isPressed = false;
  }

  return Object.freeze({
    async picture() {
      const answer = box && (await browser.picture(id).catch(() => null));
      return answer?.success ? answer.data : null;
    },
    lay(next: ManagedBrowserBounds | null) {
      if (isClosed) return;
      if (!isCreated) create(next);
      else if (next === null) {
        if (box !== null) order(browser.setVisible(id, false));
      } else {
        const factor = display.getZoomFactor();
        if (factor !== zoom) order(browser.setZoom(id, factor));
        zoom = factor;
        if (!box || !areAlike(box, next)) order(browser.setBounds(id, { ...next, visible: true }));
      }
      box = next;
      giveKeyboard();
    },
    /** The keyboard goes to the file as soon as that is loaded and visible. */
    focus() {
      wantsKeyboard = hasKeyboard = true;
      giveKeyboard();
    },
    /** The user has pressed the last picture of the file, and means the file itself. */
    press() {
      isPressed = true;
    },
    hasKeyboard: () => hasKeyboard,
    /** Called when the user works in the workspace's page again. */
    loseKeyboard() {
      wantsKeyboard = hasKeyboard = false;
    },
    print: () => void print(),
    close() {
      if (isClosed) return;
      isClosed = true;
      if (box !== null) order(browser.setVisible(id, false));
      systemClock.after(plays ? 0 : LAST_KEYS_MS, () => {
        stopListening();
        if (isCreated) order(browser.destroy(id));
      });
    },
  });
}

function eventOf({ key, code, control, alt, shift, meta }: KeyPress): KeyboardEventInit {
  return { key, code, ctrlKey: control, altKey: alt, shiftKey: shift, metaKey: meta };
}
