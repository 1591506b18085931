"""Qt's own dialog for printing, with our own one for a file."""

import itertools
import os

from files.dialog_folder import first_folder
from files.file_dialog import LEFT_TO_RIGHT, Dialog, FileDialog
from files.shown_dialogs import show_dialog
from language import complete, texts
from qt import QtPrintSupport, QtWidgets
from questions.unread import keep_unread_from


class PrintDialog(QtPrintSupport.QPrintDialog):
    def __init__(self, device):
        super().__init__(device)
        complete(self, "QPrintSettingsOutput")
        keep_unread_from(self)
        self.path = self.findChild(QtWidgets.QLineEdit, "filename")
        if self.path is not None:
            # Qt would put it where the program was started, and beside a printer leave it without a name.
            self.path.setText(free_path())
            self.path.setLayoutDirection(LEFT_TO_RIGHT)
            self.path.editingFinished.connect(self._complete_name)
            browse = self.findChild(QtWidgets.QToolButton, "fileBrowser")
            browse.clicked.disconnect()
            browse.clicked.connect(self._choose_file)

    def _complete_name(self):
        """
        Another name may have been typed over the ending, without which nothing opens the file. As soon as the
        field is left: Qt asks about an older file before it accepts the dialog.
        """
        path = self.path.text()
        if path and not path.lower().endswith(".pdf") and not os.path.isdir(path):
            self.path.setText(f"{path}.pdf")

    def _choose_file(self):
        chooser = FileDialog(self, texts["saveAs"], self.path.text())
        chooser.setAcceptMode(Dialog.AcceptMode.AcceptSave)
        chooser.setDefaultSuffix("pdf")
        chooser.setOption(Dialog.Option.DontConfirmOverwrite)  # It asks itself.
        chooser.selectFile(self.path.text())
        chooser.fileSelected.connect(self.path.setText)
        show_dialog(chooser)


def free_path():
    """A hasty yes would else take the last one's place."""
    more = (f"print ({number}).pdf" for number in itertools.count(2))
    paths = (os.path.join(first_folder(), name) for name in itertools.chain(["print.pdf"], more))
    return next(path for path in paths if not os.path.exists(path))
