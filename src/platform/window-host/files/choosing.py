"""The files that a page asks the person for."""

import math
import re
import time

from files.dialog_folder import remember
from files.file_dialog import FileDialog
from files.shown_dialogs import show_dialog
from language import texts
from qt import QtCore, QtWebEngineCore, QtWidgets
from questions.unread import PRESSES, keep_unread_from

Buttons = QtWidgets.QDialogButtonBox
Dialog = QtWidgets.QFileDialog
Mode = QtWebEngineCore.QWebEnginePage.FileSelectionMode
FILES = {
    Mode.FileSelectOpen: Dialog.FileMode.ExistingFile,
    Mode.FileSelectOpenMultiple: Dialog.FileMode.ExistingFiles,
    Mode.FileSelectUploadFolder: Dialog.FileMode.Directory,
}
# A page may name any number, and the dialog would lay them all out.
MOST_KINDS = 100
LONGEST_KIND = 100
# Any other sign may be one of a search pattern, which could take for ever with the names in the folder.
ENDING = re.compile(r"\.[\w.+-]+", re.ASCII)
# A screen reader presses without a sign, but not so soon after a dialog.
WAITED_SECONDS = 2
last = {"ended": -math.inf}


def choose_files(view, mode, kinds):
    """
    The engine wants the answer within this step. Its own dialog would keep the host from reading what
    the main side orders meanwhile, so every window would be slow. Beside this one the person goes on
    in the workspace, and can lock it.
    """
    if mode not in FILES or was_waiting(view):
        return []
    dialog = SiteDialog(FILES[mode])
    view.adopt(dialog)
    if view.page().is_from_outside:  # In the workspace itself a name may be typed at once.
        keep_unread_from(dialog)
        view.focusProxy().installEventFilter(Waiting(dialog))
    patterns = patterns_of(kinds[:MOST_KINDS])
    if patterns:
        everything = QtCore.QCoreApplication.translate("QFileDialog", "All Files (*)")
        # As Qt wants them, though the person sees the words alone.
        dialog.setNameFilters([f"{texts['files']} ({' '.join(patterns)})", everything])
        dialog.setOption(Dialog.Option.HideNameFilterDetails)
    over = QtCore.QEventLoop()
    dialog.finished.connect(over.quit)
    show_dialog(dialog)
    over.exec()
    last["ended"] = time.monotonic()
    files = dialog.selectedFiles() if dialog.result() else []
    if files:
        remember(files[0])
    return files


class Waiting(QtCore.QObject):
    """
    What is pressed in a page that waits for files brings their dialog forward. The page could ask for others
    by it, and whatever that is answered takes the place of the first.
    """

    def eventFilter(self, _part, event):
        dialog = self.parent()
        if event.type() not in PRESSES or not dialog.isVisible():
            return False
        dialog.raise_()
        dialog.activateWindow()
        return True


class SiteDialog(FileDialog):
    """Never the desktop's own, which would take what is pressed too soon."""

    def __init__(self, mode):
        super().__init__(is_ours=True)
        self.setFileMode(mode)
        self.choose = self.findChild(Buttons).button(Buttons.StandardButton.Open)
        # A site gets a folder only once the person has marked it or gone into it: then Qt enables it.
        self.choose.setEnabled(mode != Dialog.FileMode.Directory)

    def accept(self):
        """By Enter too, which doesn't ask the button."""
        if self.choose.isEnabled() or self.fileMode() != Dialog.FileMode.Directory:
            super().accept()


def was_waiting(view):
    """The engine keeps what was pressed behind a dialog, or twice, until that one has ended."""
    is_soon = time.monotonic() - last["ended"] < WAITED_SECONDS
    return is_soon and view.gestures.last < last["ended"]


def patterns_of(kinds):
    """Of endings such as `.pdf`, and of types such as `text/plain` or `image/*`."""
    known = QtCore.QMimeDatabase().allMimeTypes()
    found = []
    for kind in kinds:
        if len(kind) > LONGEST_KIND:
            continue
        if ENDING.fullmatch(kind):
            found.append(f"*{kind}")
        else:
            family, _, name = kind.partition("/")
            for type in known:
                if type.name() == kind or name == "*" and type.name().startswith(f"{family}/"):
                    found += type.globPatterns()
    return list(dict.fromkeys(found))
