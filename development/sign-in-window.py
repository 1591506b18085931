#!/usr/bin/python3
"""The browser of a computer that has none: shows one sign-in page, and ends soon after its return."""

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
    first = QtCore.QUrl(sys.argv[1])
    view = QtWebEngineWidgets.QWebEngineView()

    def loaded(_):
        if view.url().authority() != first.authority():
            QtCore.QTimer.singleShot(RETURN_PAGE_MS, application.quit)

    def end_with_the_run():
        try:
            socket.create_connection((first.host(), first.port())).close()
        except OSError:
            application.quit()

    view.loadFinished.connect(loaded)
    view.titleChanged.connect(view.setWindowTitle)
    view.resize(560, 700)
    view.move(application.primaryScreen().availableGeometry().center() - view.rect().center())
    view.load(first)
    view.show()
    view.activateWindow()
    timer = QtCore.QTimer(timeout=end_with_the_run)
    timer.start(LOOK_MS)
    application.exec()


main()
