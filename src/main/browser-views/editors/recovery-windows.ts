import type { Window } from '../../../platform/windows.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import type { PageModuleGround } from '../../page-gate/page-modules.ts';
import { showAndFocus } from '../../utils/show-and-focus.ts';
import type { EditorProtection } from '../../work-guard/editor-protection.ts';
import type { ViewPlacement } from '../view-placement.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

export interface RecoveryWindowPorts {
  readonly ground: Pick<PageModuleGround, 'desktop' | 'gate'>;
  readonly registry: ViewRegistry;
  readonly placement: ViewPlacement;
  readonly editorProtection: Pick<EditorProtection, 'endsUnasked'>;
  readonly closeEditorAuthDialog: (record: ViewRecord) => void;
  /** The person closes the window. */
  readonly onCloseWanted: (record: ViewRecord) => void;
}

/**
 * Windows for documents whose own one went. They are seen only while the workspace is, and come back
 * with it. Answers what moves a document into such a window; false: it stays where it was.
 */
export function recoveryWindows({
  ground: { desktop, gate },
  registry,
  placement,
  editorProtection,
  closeEditorAuthDialog,
  onCloseWanted,
}: RecoveryWindowPorts): (record: ViewRecord) => boolean {
  const windows = new Map<ViewRecord, Window>();

  // Whoever shows the workspace also brings it before all that stood there.
  desktop.made.onPageWindow(page => page.on('show', () => queueMicrotask(comeBack)));
  registry.onReleased(record => {
    windows.get(record)?.destroy();
    windows.delete(record);
  });

  function comeBack() {
    if (gate.pageGateEpoch() === null) return;
    for (const [record, window] of windows) if (!window.isVisible()) show(record, window);
  }

  function show({ view: { page } }: ViewRecord, window: Window) {
    // A lock silences all that it takes off the screen.
    page.setMuted(false);
    showAndFocus(window);
    // The window's own page, which lies below it, is empty.
    page.focus();
  }

  function open(record: ViewRecord): Window {
    const window = desktop.windows.create({
      width: 1100,
      height: 800,
      minWidth: 540,
      minHeight: 400,
      title: UI.wordRecoveryTitle[desktop.language()],
      show: false,
    });
    window.on('resize', () => fill(record, window));
    window.on('close', event => {
      if (!registry.isRegistered(record) || editorProtection.endsUnasked()) return;
      event.preventDefault();
      onCloseWanted(record);
    });
    return window;
  }

  function fill(record: ViewRecord, window: Window) {
    if (record.host !== window) return;
    const { width, height } = window.bounds();
    placement.setBounds(record, { x: 0, y: 0, width, height, visible: true });
  }

  return record => {
    const { host, visible, lastCssBounds, generation } = record;
    let window: Window | null = null;
    try {
      window = open(record);
      closeEditorAuthDialog(record);
      record.host = window;
      record.generation = registry.nextGeneration();
      fill(record, window);
      if (!gate.lockInProgress()) show(record, window);
      windows.get(record)?.destroy();
      windows.set(record, window);
      return true;
    } catch {
      Object.assign(record, { host, generation });
      if (host !== null) {
        placement.applyHostedGeometry(record, { bounds: lastCssBounds, visible });
      }
      window?.destroy();
      return false;
    }
  };
}
