"""Qt's own dialog for files, so that it takes every name and can be read in the person's language."""

import os
import re

from computer.folders import drives
from files.dialog_folder import first_folder
from language import complete, spoken
from letters import sized
from qt import QtCore, QtGui, QtWidgets

Dialog = QtWidgets.QFileDialog
Resize = QtWidgets.QHeaderView.ResizeMode
Select = QtCore.QItemSelectionModel.SelectionFlag
SHORT = QtCore.QLocale.FormatType.ShortFormat
LEFT_TO_RIGHT = QtCore.Qt.LayoutDirection.LeftToRight
THOUSANDS = QtCore.QLocale.DataSizeFormat.DataSizeSIFormat
WIDTH, HEIGHT = 760, 480
MOST_OF_SCREEN = 0.9
# Of what is on its side.
PLACES = 140
# Its columns.
BYTES, KIND, TIME = 1, 2, 3
# In the field, in place of quotation marks.
SIGNS = "״”"
# As file managers copy a path. One that is typed begins with another sign by the time it ends.
QUOTED_PATH = re.compile(r"\s*([\"'])(.*[/\\].*)\1\s*")


class FileDialog(Dialog):
    def __init__(self, parent=None, title="", folder="", is_ours=False):
        super().__init__(parent, title, first_folder(folder))
        if is_ours:
            self.setOption(Dialog.Option.DontUseNativeDialog)
        self.list = self.findChild(QtWidgets.QListView, "listView")
        if self.list is None:
            return  # The desktop has a dialog of its own.
        complete(self, "QFileDialog")
        size = QtCore.QSize(sized(WIDTH), sized(HEIGHT))
        self.resize(size.boundedTo(self.screen().availableSize() * MOST_OF_SCREEN))
        parts = [sized(PLACES), self.width() - sized(PLACES)]
        self.findChild(QtWidgets.QSplitter, "splitter").setSizes(parts)
        places = self.sidebarUrls()
        self.setSidebarUrls([*places, *map(QtCore.QUrl.fromLocalFile, drives())])
        # Qt keeps them for the dialogs of all its programs, where the person may have their own.
        self.finished.connect(lambda: self.setSidebarUrls(places))
        # Else a path would begin at the wrong end.
        self.findChild(QtWidgets.QComboBox, "lookInCombo").setLayoutDirection(LEFT_TO_RIGHT)
        field = self.findChild(QtWidgets.QLineEdit, "fileNameEdit")
        field.setValidator(WholeNames(self))
        field.textChanged.connect(self._select_typed)
        table = self.findChild(QtWidgets.QTreeView, "treeView")
        table.setItemDelegate(Details(self))
        table.hideColumn(KIND)  # In the computer's language, and the name tells it.
        header = table.header()
        header.setStretchLastSection(False)
        header.setSectionResizeMode(Resize.ResizeToContents)
        header.setSectionResizeMode(0, Resize.Stretch)

    def showEvent(self, event):
        """Whoever types another name keeps the ending by which the file opens."""
        super().showEvent(event)
        if self.list is not None and self.acceptMode() == Dialog.AcceptMode.AcceptSave:
            field = self.findChild(QtWidgets.QLineEdit, "fileNameEdit")
            field.setSelection(0, len(os.path.splitext(field.text())[0]))

    def accept(self):
        """Qt takes what follows any dot for an ending, such as the end of a date."""
        ending = f".{self.defaultSuffix()}"
        if self.list is not None and ending != ".":
            field = self.findChild(QtWidgets.QLineEdit, "fileNameEdit")
            name, folder = os.path.expanduser(field.text()), self.directory().path()
            # Of a date, and no way to another folder.
            is_way = os.path.isabs(name) or os.path.isdir(os.path.join(folder, os.path.dirname(name)))
            if not is_way:
                name = name.replace("/", "-")
            is_folder = os.path.isdir(os.path.join(folder, name))
            if not is_folder and not name.lower().endswith(ending.lower()):
                name = name.rstrip(". ") + ending
            field.setText(name)
        super().accept()

    def _select_typed(self, text):
        """One that Qt doesn't find by what the field has in place of quotation marks."""
        chosen = self.list.selectionModel()
        if chosen.hasSelection() or not set(SIGNS) & set(text):
            return
        file = with_own_signs(os.path.join(self.directory().path(), text))
        if os.path.exists(file):
            self.setDirectory(os.path.dirname(file))
            chosen.select(self.list.model().index(file), Select.Select | Select.Rows)


class WholeNames(QtGui.QValidator):
    """Qt parts the names in the field by quotation marks, which many a Hebrew name has within."""

    def validate(self, text, place):
        quoted = QUOTED_PATH.fullmatch(text)
        text = as_in_field(quoted[2] if quoted else text)
        return self.State.Acceptable, text, min(place, len(text))


def as_in_field(name):
    """With the signs that are printed for them, and that every computer takes."""
    return re.sub('(?<=[א-ת])"', "״", name).replace('"', "”")


def with_own_signs(path):
    """As it is on the disk."""
    above, name = os.path.split(path)
    if os.path.exists(path) or not name:
        return path
    above = with_own_signs(above)
    same = (other for other in QtCore.QDir(above).entryList() if as_in_field(other) == name)
    return os.path.join(above, next(same, name))


class Details(QtWidgets.QStyledItemDelegate):
    """Qt writes sizes and times in the computer's language."""

    def initStyleOption(self, option, index):
        super().initStyleOption(option, index)
        files, column, locale = index.model(), index.column(), spoken["locale"]
        if column == TIME:
            option.text = locale.toString(files.lastModified(index), SHORT)
        elif column == BYTES and not files.isDir(index):
            option.text = locale.formattedDataSize(files.size(index), 1, THOUSANDS)
