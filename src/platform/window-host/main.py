"""The window host: shows windows and pages as the main side asks, and tells it what happens."""

import ctypes
import glob
import os
import signal
import sys
from importlib.util import find_spec

try:
    from qt import QtCore, QtGui, QtWidgets

    for needed in ("pikepdf", "psutil"):  # Themselves they are loaded once a page needs them.
        if find_spec(needed) is None:
            raise ImportError(f"{needed} is not there")
except ImportError as missing:
    print(missing, file=sys.stderr)
    sys.exit(3)  # The main side says what to install.

import wire
from limits.processes import keep_large_apart, lacks_shared_memory, leave_no_images
from questions import alerts
from questions.style import Style
from sessions import schemes
from surroundings import find_readers, start_words


def main():
    leave_no_images()
    keep_large_apart()
    # A terminal interrupts both sides at once; the main side then ends this one in order.
    # Ignored, they would be so in every program opened from here too.
    for name in ("SIGINT", "SIGTERM", "SIGHUP"):
        if hasattr(signal, name):
            signal.signal(getattr(signal, name), lambda *_: None)
    # A window above another would give the page of that a handle, above which no view is seen.
    attribute = QtCore.Qt.ApplicationAttribute.AA_DontCreateNativeWidgetSiblings
    QtCore.QCoreApplication.setAttribute(attribute)
    # All that needs no start options comes first: the main side prepares itself meanwhile.
    alerts.register()
    if sys.platform == "linux":
        find_readers()
    application = Application(start_words())
    application.setQuitOnLastWindowClosed(False)
    application.setStyle(Style())
    # An exception in one of Qt's callbacks would end the process otherwise.
    sys.excepthook = wire.tell_fault
    import operations

    facts = operations.begin(application)
    start = wire.open_wire()
    if start is None:
        operations.end()
        return
    application.setApplicationName(start["name"])
    application.setWindowIcon(read_icon(start["icons"]))
    look_light(application)
    if sys.platform == "win32" and "taskbarId" in start:
        ctypes.windll.shell32.SetCurrentProcessExplicitAppUserModelID(start["taskbarId"])
    set_engine_switches(start["switches"])
    schemes.register(start["schemes"])
    wire.tell("ready", **facts)
    # `quit` would ask the windows, which stay until the main side takes them away.
    wire.begin_work(end=application.exit)
    application.exec()
    operations.end()


# Not every binding has a name for it.
QUIT = getattr(QtCore.QEvent.Type, "Quit", 20)


class Application(QtWidgets.QApplication):
    def event(self, event):
        if event.type() != QUIT:
            return super().event(event)
        # From macOS, as by the Dock's menu. Qt would only close every window.
        event.ignore()
        wire.tell("app.wants-quit")
        return True


def look_light(application):
    """The pages have one look, and a dark frame or dialog would fall out of it."""
    hints = application.styleHints()
    if hasattr(hints, "setColorScheme"):
        hints.setColorScheme(QtCore.Qt.ColorScheme.Light)


def read_icon(folder):
    icon = QtGui.QIcon()
    for file in glob.glob(os.path.join(folder, "*.png")):
        icon.addFile(file)
    return icon


# Features of Chromium that are disabled for all pages. The first two are one feature, whose name depends on
# the version: with it, a page could write files on the user's disk. Qt doesn't support the others: a page
# that uses them waits forever, and one that uses speech recognition is killed.
NOT_FOR_PAGES = (
    "FileSystemAccess",
    "FileSystemAccessLocal",
    "UnprefixedSpeechRecognition",
    "NavigatorContentUtils",
    "WebHID",
    "Serial",
    "WebXR",
    "EyeDropperAPI",
    "Presentation",
)


def set_engine_switches(switches):
    """Sets the command line of Chromium, which Qt reads when the first session is created."""
    words = [f'--{name}="{value}"' if value else f"--{name}" for name, value in switches.items()]
    words.append("--log-level=3")  # The errors of pages are reported as events.
    # With `FedCm`, a page could make newer versions of Chromium send requests to any site, which bypass all
    # rules of the session. With `OriginIsolationHeader`, the frames of a page could have any number of
    # processes.
    words.append("--disable-features=FedCm,OriginIsolationHeader")
    words.append(f"--disable-blink-features={','.join(NOT_FOR_PAGES)}")
    # Saves a process. Pages never use this zygote, and Chromium can start its other processes without it.
    words.append("--no-unsandboxed-zygote")
    if hasattr(os, "getuid") and os.getuid() == 0:
        words.append("--no-sandbox")  # Chromium's sandbox doesn't work for root.
    if lacks_shared_memory():
        words.append("--disable-dev-shm-usage")  # Chromium then uses files in the temporary folder.
    os.environ["QTWEBENGINE_CHROMIUM_FLAGS"] = " ".join(words)


main()
