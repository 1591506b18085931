#!/usr/bin/python3 -Es
"""The browser of a computer that has none: a window for one page, made for the sign-in."""

import os
import pathlib
import socket
import sys

# The program that opens the page has its own engine's switches there.
sandbox = "--no-sandbox" if os.getuid() == 0 else ""
os.environ["QTWEBENGINE_CHROMIUM_FLAGS"] = f"--log-level=3 {sandbox}"
ROOT = pathlib.Path(__file__).resolve().parent.parent
sys.path.insert(0, str(ROOT / "src/platform/window-host"))
from qt import QtCore, QtWebEngineWidgets, QtWidgets

# Long enough to read that one may go back.
RETURN_PAGE_MS = 4000
LOOK_MS = 500


def main():
    application = QtWidgets.QApplication(sys.argv[:1])
    application.setApplicationName("Sign in")
    view = QtWebEngineWidgets.QWebEngineView()
    view.titleChanged.connect(view.setWindowTitle)
    free = application.primaryScreen().availableGeometry()
    view.resize(560, min(700, free.height() - 80))
    view.move(free.center() - view.rect().center())
    address = QtCore.QUrl(sys.argv[1])
    # The program opens other links here too; those stay until the person closes them.
    if address.host() == "127.0.0.1":
        end_by_itself(application, view, address)
    view.load(address)
    view.show()
    view.activateWindow()
    application.exec()


def end_by_itself(application, view, page):
    def loaded(_):
        if view.url().authority() != page.authority():
            QtCore.QTimer.singleShot(RETURN_PAGE_MS, application.quit)

    def look():
        try:
            socket.create_connection((page.host(), page.port())).close()
        except OSError:
            application.quit()  # The run that opened the page is over.

    view.loadFinished.connect(loaded)
    timer = QtCore.QTimer(view, timeout=look)
    timer.start(LOOK_MS)


main()
