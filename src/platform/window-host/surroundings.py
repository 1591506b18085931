"""What lies around the windows: displays, the clipboard and the computer's other programs."""

import os
import re
import sys

from addresses import text_of
from qt import QtCore, QtGui
from window import bounds_of
from wire import Later, Refusal, operation, tell

Application = QtGui.QGuiApplication
display_numbers = {}
# Seconds that the program for files may take to come.
LONGEST_START = 30
# A text that was cut in the middle of a character ends in one.
HALF_CHARACTER = re.compile("[\ud800-\udfff]")


def displays():
    primary = Application.primaryScreen()
    return [
        {
            "id": display_numbers.setdefault(screen.name(), len(display_numbers) + 1),
            "label": screen.model() or screen.name(),
            "bounds": bounds_of(screen.geometry()),
            "workArea": bounds_of(screen.availableGeometry()),
            "scaleFactor": screen.devicePixelRatio(),
            "primary": screen == primary,
        }
        for screen in Application.screens()
    ]


def watch_displays(application):
    def changed(*_):
        tell("displays.changed", displays=displays())

    def watch(screen):
        screen.geometryChanged.connect(changed)
        screen.availableGeometryChanged.connect(changed)

    def added(screen):
        watch(screen)
        changed()

    for screen in application.screens():
        watch(screen)
    application.screenAdded.connect(added)
    application.screenRemoved.connect(changed)
    application.primaryScreenChanged.connect(changed)


def accent():
    if sys.platform not in ("win32", "darwin"):
        return ""
    roles = QtGui.QPalette.ColorRole
    role = getattr(roles, "Accent", roles.Highlight)  # Came with Qt 6.6.
    return Application.palette().color(role).name()[1:] + "ff"


def watch_accent(application):
    if accent():
        application.paletteChanged.connect(lambda _: tell("accent.changed", colour=accent()))


@operation("clipboard.read")
def read_clipboard():
    data = Application.clipboard().mimeData()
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
    Application.clipboard().setMimeData(data)


@operation("app.badge")
def set_badge(count):
    if sys.platform == "darwin":
        Application.instance().setBadgeNumber(count)


@operation("outside.open")
def open_outside(url):
    address = QtCore.QUrl(url)
    # Elsewhere Qt itself hears whether there was a program. The person's browser is theirs to choose.
    is_web = address.scheme() in ("http", "https")
    opener = not is_web and QtCore.QStandardPaths.findExecutable("gio")
    if sys.platform != "linux" or not opener:
        return QtGui.QDesktopServices.openUrl(address)
    return HandOver(opener, address.toLocalFile() if address.isLocalFile() else url).later


class HandOver(QtCore.QProcess):
    """
    Starts the program that the person's desktop has for a file or an address, and ends well only if
    it did.
    """

    def __init__(self, opener, what):
        super().__init__(Application.instance())
        self.later = Later()
        # The program that opens the file inherits them and keeps them as long as it runs.
        self.setStandardInputFile(self.nullDevice())
        self.setStandardOutputFile(self.nullDevice())
        self.setStandardErrorFile(self.nullDevice())
        # Told before the end, if there is one: then nobody knows whether the file is open.
        self.errorOccurred.connect(lambda _: self.later.refuse("failed"))
        self.finished.connect(self.end)
        self.start(opener, ["open", what])

    def end(self, code, _):
        self.later.answer(code == 0)
        self.deleteLater()


@operation("outside.show-in-folder")
def show_in_folder(path):
    def open_folder():
        folder = QtCore.QUrl.fromLocalFile(os.path.dirname(path))
        return QtGui.QDesktopServices.openUrl(folder)

    if sys.platform != "linux":
        return open_folder()
    later = Later(LONGEST_START)
    try:
        import bus

        files = bus.service("org.freedesktop.FileManager1")
        ended = lambda is_shown: later.answer(is_shown or open_folder())
        address = text_of(QtCore.QUrl.fromLocalFile(path))
        bus.session.begin(files, "ShowItems", "ass", [address], "", ended=ended)
    except (ImportError, Refusal):
        return open_folder()
    return later
