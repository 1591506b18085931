"""The keyboard is in a dialog as soon as that has come."""

from qt import QtWidgets, soon


def give_keyboard(dialog):
    dialog.raise_()
    dialog.activateWindow()
    # The second click of a double click falls on the window behind it, which takes the keyboard back.
    soon(dialog.activateWindow, QtWidgets.QApplication.doubleClickInterval())
