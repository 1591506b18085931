import type { ManagedBrowserBounds } from '../../../../src/shared/contracts/page-bridge/managed-browser.ts';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { KeyPress } from '../../../../src/shared/key-press.ts';
import { areAlike } from '../../../../src/shared/record-of.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { shownAs } from '../../../shared/shown-files.ts';
import { focusView } from '../browser/page/focus-view.ts';
import { type FilePageReport, readReport } from './file-page-reports.ts';
import type { KeptFile } from './kept-files.ts';

interface FileViewPorts {
  readonly program: Pick<PageBridge, 'managedBrowser' | 'display'>;
  readonly file: KeptFile;
  /**
   * Position in seconds at which a video or sound is paused at first. If undefined, it plays from
   * the start.
   */
  readonly from: number | undefined;
  readonly onReport: (report: Exclude<FilePageReport, 'escape'>) => void;
  /** Called for each key press that the file's page doesn't use. */
  readonly onPress: (press: KeyboardEventInit) => void;
  /** Called when the user clicks into the file's page. */
  readonly onFocus: () => void;
}

export type FileView = ReturnType<typeof openFileView>;

/** Background colours of the view until the file's page is painted, the same as in `look.css`. */
const [GROUND, PAPER] = ['#f5f2ec', '#ffffff'];
/** After a view was closed, it still reports for this time which keys were pressed in it. */
const LAST_KEYS_MS = 300;
/** If a page responds again after printing, this is reported within this time. */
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
  /** Resolves when the last print has been sent to the printer, or the user has cancelled it. */
  let printed: Promise<unknown> = Promise.resolve();
  let zoom = 1;
  let wantsKeyboard = false;
  let hasKeyboard = false;
  let isPressed = false;
  const { as } = shownAs(file.name);
  const plays = as === 'sound' || as === 'film';

  /** Ignores a failed call, because events report whatever goes wrong with a view. */
  const order = (call: Promise<unknown>) => void call.catch(() => {});

  const stopListening = browser.onEvent(event => {
    // The user has clicked into another view, such as a website.
    if (event.id !== id && event.type === 'focused') loseKeyboard();
    if (event.id !== id) return;
    const report = event.type === 'navigated' ? readReport(event.url) : null;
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
    // This also happens if the page was killed because it used too much memory.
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
    const background = ['picture', 'film', 'pdf'].includes(as) ? GROUND : PAPER;
    const shown = { id: file.id, name, size, background, ...(from !== undefined && { from }) };
    browser.create({ id, file: shown, zoomFactor: zoom, ...place }).then(
      ({ success }) => success || isClosed || onReport('notShown'),
      () => {},
    );
  }

  /**
   * Reports that the file can't be shown if its page hangs. Does nothing during printing, because a
   * page doesn't respond while it lays out a long text for the printer.
   */
  function giveUpIfHanging() {
    if (isHanging && !isPrinting && !isClosed) onReport('notShown');
  }

  async function print() {
    // A file that hasn't loaded yet can't be printed. So if its page hangs, there is another
    // reason.
    isPrinting = isReady;
    // Waits without a time limit, because the user may take long to choose a printer.
    printed = browser.print(id, {}).catch(() => {});
    await printed;
    isPrinting = false;
    systemClock.after(RECOVERY_MS, giveUpIfHanging);
  }

  function giveKeyboard() {
    // Until the file has loaded, the workspace's page keeps the focus, so that Escape and the other
    // keys work there. Some files never finish loading.
    if (!wantsKeyboard || !isReady || box === null) return;
    wantsKeyboard = false;
    if (!mayHaveKeyboard()) return;
    order(focusView(browser, id, { isPressed, isWanted: mayHaveKeyboard }));
    isPressed = false;
  }

  /**
   * Returns false if something else needs the focus, such as a note into which the user has clicked
   * meanwhile, or a menu.
   */
  function mayHaveKeyboard() {
    const isFree = document.activeElement?.matches('body, .view-box') === true;
    return isFree && hasKeyboard && box !== null && !isClosed;
  }

  /** Called when the user works in the workspace's page or in another view. */
  function loseKeyboard() {
    wantsKeyboard = hasKeyboard = false;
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
    /** Gives the file the keyboard focus as soon as it is loaded and visible. */
    focus() {
      wantsKeyboard = hasKeyboard = true;
      giveKeyboard();
    },
    /**
     * Called when the user clicks on the screenshot that is shown while the view is hidden. The
     * click is repeated in the view as soon as it has the focus.
     */
    press() {
      isPressed = true;
    },
    hasKeyboard: () => hasKeyboard,
    loseKeyboard,
    print: () => void print(),
    close() {
      if (isClosed) return;
      isClosed = true;
      if (box !== null) order(browser.setVisible(id, false));
      systemClock.after(plays ? 0 : LAST_KEYS_MS, async () => {
        await printed;
        stopListening();
        if (isCreated) order(browser.destroy(id));
      });
    },
  });
}

function eventOf({ key, code, control, alt, shift, meta }: KeyPress): KeyboardEventInit {
  return { key, code, ctrlKey: control, altKey: alt, shiftKey: shift, metaKey: meta };
}
