import type { WantedWindow } from '../../../platform/pages.ts';
import type { Window } from '../../../platform/windows.ts';
import type { EditorCloseAnswer } from '../../../shared/contracts/managed-browser.ts';
import type {
  PageModule,
  PageModuleGround,
} from '../../local/shell-profile/desktop-shell/page-modules.ts';
import type { EditorProtection } from '../../work-guard/editor-protection.ts';
import type { ClosedEditors } from '../closed-editors.ts';
import type { ViewPlacement } from '../view-placement.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

/** What a view needs to know of the document that is open in it. */
export interface WordEditor {
  readonly initialUrl: string;
}

/** Documents that are open in views. Its hooks are called with those of the views, after them. */
export interface WordEditors extends Omit<PageModule, 'name'> {
  /** Null: documents are not opened from there. */
  editorFor(partition: unknown, url: unknown): WordEditor | null;
  /** The page asks anew for the document that it has, and nobody is closing it. */
  isSameEditor(record: ViewRecord, partition: unknown, url: unknown): boolean;
  /** True: the wanted window is the sign-in of a document, and was opened or refused. */
  wordEditorDialogHandler(record: ViewRecord, wanted: WantedWindow): boolean;
  closeEditorAuthDialog(record: ViewRecord): void;
  requestWordEditorClose(record: ViewRecord): Promise<EditorCloseAnswer>;
  /** Before the window's page goes; false: they stay where they were. */
  rescueWordEditors(host: Window): boolean;
  /** Told right after the record has left the registry, while its host is still known. */
  released(record: ViewRecord): void;
}

export interface WordEditorPorts {
  readonly ground: PageModuleGround;
  readonly registry: ViewRegistry;
  readonly placement: ViewPlacement;
  readonly closedEditors: ClosedEditors;
  readonly editorProtection: Pick<EditorProtection, 'registerManagedEditorHostProtection'>;
}

/** Opens no document yet. */
export function createWordEditors(_ports: WordEditorPorts): WordEditors {
  return Object.freeze<WordEditors>({
    editorFor: () => null,
    isSameEditor: () => false,
    wordEditorDialogHandler: () => false,
    closeEditorAuthDialog: () => {},
    requestWordEditorClose: async () => ({ success: true, closed: true }),
    rescueWordEditors: () => true,
    released: () => {},
  });
}
