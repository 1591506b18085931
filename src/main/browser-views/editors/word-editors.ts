import type { WantedWindow } from '../../../platform/pages.ts';
import type { Window } from '../../../platform/windows.ts';
import type { PageModuleGround } from '../../page-gate/page-modules.ts';
import { MICROSOFT_PARTITION } from '../../web-safety/browser-partitions.ts';
import type { EditorProtection } from '../../work-guard/editor-protection.ts';
import type { ViewPlacement } from '../view-placement.ts';
import { isWordEditor, type ViewRecord } from '../view-record.ts';
import { marksOf, tellHost, type ViewRegistry } from '../view-registry.ts';
import { editorClosing } from './close-editor.ts';
import type { ClosedEditors } from './closed-editors.ts';
import { isWordDocument, wordEditorSharePointOrigin } from './managed-word-editor-policy.ts';
import { recoveryWindows } from './recovery-windows.ts';
import { editorSignIns } from './sign-in-dialogs.ts';

/** What a view needs to know of the document that is open in it. */
export interface WordEditor {
  readonly initialUrl: string;
  readonly sharepointOrigin: string;
}

interface DocumentLink extends Pick<WantedWindow, 'url' | 'byPerson'> {
  readonly isBehind?: boolean;
}

/** Documents that are open in views. */
export type WordEditors = ReturnType<typeof createWordEditors>;

export interface WordEditorPorts {
  readonly ground: PageModuleGround;
  readonly registry: ViewRegistry;
  readonly placement: ViewPlacement;
  readonly closedEditors: ClosedEditors;
  readonly editorProtection: Pick<
    EditorProtection,
    'registerManagedEditorHostProtection' | 'endsUnasked'
  >;
}

/** No document is thrown away by force: what only Word knows to be saved would go with it. */
export function createWordEditors(ports: WordEditorPorts) {
  const { ground, registry, closedEditors, editorProtection } = ports;
  const { desktop, clock } = ground;
  const closing = editorClosing({
    desktop,
    registry,
    rescue: record => recovery.take(record),
    clock,
  });
  const signIns = editorSignIns({ desktop, registry, isClosing: closing.isClosing, clock });
  const recovery = recoveryWindows({
    ...ports,
    clock,
    closeEditorAuthDialog: signIns.closeEditorAuthDialog,
    onCloseWanted: record => void closing.requestWordEditorClose(record),
  });

  const editorsOf = (host?: Window) =>
    registry
      .records()
      .filter(record => isWordEditor(record) && (host === undefined || record.host === host));

  // A window that opened now would hold up the end.
  const rescueWordEditors = (host: Window) =>
    editorProtection.endsUnasked() || editorsOf(host).every(recovery.take);

  editorProtection.registerManagedEditorHostProtection({
    hasEditors: host => editorsOf(host).length > 0,
    recoverEditors: rescueWordEditors,
    async askToCloseEditors() {
      const asked = editorsOf();
      for (const record of asked)
        if (isWordEditor(record) && !(await closing.mayClose(record))) return null;
      return async () => {
        for (const record of asked.filter(isWordEditor))
          if (!(await closing.closeForQuit(record))) return false;
        return true;
      };
    },
    hasAnyEditors: () => editorsOf().length > 0,
  });

  // Whoever closes it, and without a word before.
  desktop.made.onPageWindow(window => window.on('closed', () => rescueWordEditors(window)));
  registry.onReleased(record => {
    const { id, host, view, editor } = record;
    if (editor === null || !view.page.isDestroyed() || host?.isDestroyed() !== false) return;
    closedEditors.remember(id, host.page);
    const comesBack = closing.comesBack(record) && { comesBack: true };
    tellHost(host, { type: 'editor-closed', ...comesBack, ...marksOf(record, clock) });
  });

  function opensDocument(
    record: ViewRecord,
    { url, byPerson, isBehind = false }: DocumentLink,
  ): boolean {
    if (!isWordDocument(url)) return false;
    registry.sendRecordEvent(record, {
      ...{ type: 'new-window', url, partition: MICROSOFT_PARTITION, editorKind: 'word' },
      ...(isBehind && { isBehind }),
      ...(!byPerson && { isUnasked: true }),
    });
    return true;
  }

  return Object.freeze({
    ...signIns,
    /** Its page has gone on. Out of its editor it is one like any other, and no lock leaves those. */
    hasGoneOn(record: ViewRecord) {
      if (ground.gate.pageGateEpoch() === null) registry.destroyManagedBrowserView(record);
    },
    /** True: it is one, and the page around the view is told to open its editor. */
    opensDocument,
    /** The same, where the view itself would show it: no view does but an editor. */
    wantsEditor: (record: ViewRecord, link: DocumentLink) =>
      record.editor === null && opensDocument(record, link),
    requestWordEditorClose: closing.requestWordEditorClose,
    /** Null: documents are not opened from there. */
    editorFor(partition: unknown, url: unknown) {
      if (partition !== MICROSOFT_PARTITION || typeof url !== 'string') return null;
      const sharepointOrigin = wordEditorSharePointOrigin(url);
      return sharepointOrigin === null
        ? null
        : Object.freeze({ initialUrl: url, sharepointOrigin });
    },
    /** The page asks anew for the document that it has, and nobody is closing it. */
    isSameEditor: (record: ViewRecord, partition: unknown, url: unknown) =>
      record.partition === partition &&
      record.editor?.initialUrl === url &&
      !closing.isClosing(record),
    /** Out of the window that it got when its own one went; false: it stays where it is. */
    giveBack: (record: ViewRecord) => !closing.isClosing(record) && recovery.giveBack(record),
    /** If its window is on the screen. */
    bringForward({ editor, host }: ViewRecord) {
      if (editor !== null && host?.isVisible()) host.focus();
    },
    /** Before the window's page goes; false: they stay where they were. */
    rescueWordEditors,
  });
}
