"""Message boxes and file dialogs; each answers when the person has, or when it is closed."""

import os

from files.dialog_folder import remember
from files.file_dialog import FileDialog
from files.shown_dialogs import show_dialog
from language import texts
from letters import sized, sized_look
from qt import QtCore, QtWidgets
from questions.labels import begin_at_start
from questions.look import BUTTONS
from questions.unread import keep_unread_from
from windows.window import windows
from wire import Later, operation

Qt = QtCore.Qt
Message = QtWidgets.QMessageBox
Files = QtWidgets.QFileDialog
ICONS = {
    "none": Message.Icon.NoIcon,
    "info": Message.Icon.Information,
    "error": Message.Icon.Critical,
    "question": Message.Icon.NoIcon,
    "warning": Message.Icon.Warning,
}
LEAST_WIDTH = 400

# By the names that Qt gives to the parts of a box.
LOOK = """
QMessageBox { background: #ffffff; }
QLabel, QCheckBox { color: #22252b; font-size: 15px; }
#qt_msgbox_label { font-size: 18px; font-weight: bold; }
"""

dialogs = {}


class MessageBox(Message):
    """Escape and the window's close button always close it; Qt refuses with several buttons."""

    def keyPressEvent(self, event):
        if event.key() == Qt.Key.Key_Escape:
            self.reject()
        else:
            super().keyPressEvent(event)

    def closeEvent(self, event):
        event.accept()
        self.reject()


def open_dialog(number, dialog, read_answer):
    later = Later()
    dialogs[number] = dialog

    def finished(result):
        dialogs.pop(number, None)
        later.answer(read_answer(result))

    dialog.finished.connect(finished)
    dialog.setWindowModality(Qt.WindowModality.WindowModal)
    show_dialog(dialog)
    return later


def parent_of(window):
    return None if window is None else windows[window]


def window_in_front():
    """A click into it would else lay it over a question that has no window."""
    active = QtWidgets.QApplication.activeWindow()
    return active if active in windows.values() else None


@operation("dialog.message")
def show_message(
    dialog,
    window,
    icon,
    title,
    message,
    detail,
    buttons,
    defaultButton,
    checkbox,
    rightToLeft,
):
    box = MessageBox(ICONS[icon], title, message, parent=parent_of(window) or window_in_front())
    box.setInformativeText(detail)
    direction = Qt.LayoutDirection
    box.setLayoutDirection(direction.RightToLeft if rightToLeft else direction.LeftToRight)
    begin_at_start(box)
    made = [box.addButton(label, Message.ButtonRole.ActionRole) for label in buttons]
    if 0 <= defaultButton < len(made):
        box.setDefaultButton(made[defaultButton])
        made[defaultButton].setProperty("main", True)
    box.setStyleSheet(sized_look(LOOK + BUTTONS))
    mark = None
    if checkbox is not None:
        mark = QtWidgets.QCheckBox(checkbox, box)
        box.setCheckBox(mark)
    keep_unread_from(box)
    # Else a box with a short question is narrower than its own title.
    grid = box.layout()
    grid.addItem(QtWidgets.QSpacerItem(sized(LEAST_WIDTH), 0), grid.rowCount(), 0, 1, grid.columnCount())

    def read_answer(_result):
        pressed = box.clickedButton()
        return {
            "button": made.index(pressed) if pressed in made else -1,
            "checked": mark is not None and mark.isChecked(),
        }

    return open_dialog(dialog, box, read_answer)


@operation("dialog.save")
def save_file(dialog, window, title, path, filters, replaces):
    chooser = file_dialog(window, title or texts["saveAs"], path, filters)
    chooser.setAcceptMode(Files.AcceptMode.AcceptSave)
    chooser.setFileMode(Files.FileMode.AnyFile)
    chooser.setOption(Files.Option.DontConfirmOverwrite, not replaces)
    extensions = filters[0]["extensions"] if filters else [os.path.splitext(path)[1][1:]]
    if extensions[0] != "*":
        chooser.setDefaultSuffix(extensions[0])
    chooser.selectFile(os.path.basename(path))
    return open_dialog(dialog, chooser, lambda result: chosen_file(chooser, result))


@operation("dialog.open")
def open_file(dialog, window, title, path, what, filters):
    chooser = file_dialog(window, title, path, filters)
    chooser.setFileMode(Files.FileMode.Directory if what == "folder" else Files.FileMode.ExistingFile)
    return open_dialog(dialog, chooser, lambda result: chosen_file(chooser, result))


def file_dialog(window, title, path, filters):
    folder = path if os.path.isdir(path) else os.path.dirname(path)
    chooser = FileDialog(parent_of(window), title, folder)
    if filters:
        chooser.setNameFilters([filter_text(entry) for entry in filters])
    return chooser


def filter_text(entry):
    patterns = ["*" if extension == "*" else f"*.{extension}" for extension in entry["extensions"]]
    return f"{entry['name']} ({' '.join(patterns)})"


def chosen_file(chooser, result):
    files = chooser.selectedFiles()
    if not result or not files:
        return None
    remember(files[0])
    return files[0]


@operation("dialog.close")
def close(dialog):
    if dialog in dialogs:  # The person may have been quicker.
        dialogs[dialog].reject()
