"""What the person has copied, in any program."""

import re

from qt import QtCore, QtGui
from wire import operation

# A text that was cut in the middle of a character ends in one.
HALF_CHARACTER = re.compile("[\ud800-\udfff]")
MARKED = QtGui.QClipboard.Mode.Selection


@operation("clipboard.forget-marked")
def forget_marked():
    """On Linux the mouse's wheel pastes it anywhere, also what was marked in a window that is gone."""
    clipboard = QtGui.QGuiApplication.clipboard()
    if clipboard.ownsSelection():
        clipboard.clear(MARKED)


@operation("clipboard.read")
def read_clipboard():
    data = QtGui.QGuiApplication.clipboard().mimeData()
    texts = [name for name in data.formats() if name.startswith("text/") and ";" not in name]
    return [
        {"type": name, "text": data.text() if name == "text/plain" else read_text(data, name)}
        for name in texts
    ]


def read_text(data, name):
    return bytes(data.data(name)).decode(errors="replace")


@operation("clipboard.write")
def write_clipboard(items):
    data = QtCore.QMimeData()
    for item in items:
        data.setData(item["type"], HALF_CHARACTER.sub("\ufffd", item["text"]).encode())
    QtGui.QGuiApplication.clipboard().setMimeData(data)
