"""How Qt's own dialogs come and go."""

from qt import QtCore, QtWidgets, soon

AGAIN_MS = 100


def show_dialog(dialog):
    """Never `exec`: the windows go on beside it, and a lock can take it away."""
    dialog.finished.connect(lambda: end_dialog(dialog))
    dialog.show()
    dialog.raise_()
    dialog.activateWindow()
    # The second click of a double click falls on the window behind it, which takes the keyboard back.
    soon(dialog.activateWindow, QtWidgets.QApplication.doubleClickInterval())


def end_dialog(dialog):
    """
    Qt asks further things within a step of such a dialog, as whether to replace a file, and then goes on
    with it: a lock may take it away meanwhile, and would take the whole program along.
    """
    for part in dialog.findChildren(QtWidgets.QWidget):
        if part.isWindow():
            part.close()  # Only this answers a question with its safe button.
    if is_within_step():
        dialog.setParent(None)  # Which may go before it.
    delete_after_step(dialog)


def delete_after_step(dialog):
    if is_within_step():
        QtCore.QTimer.singleShot(AGAIN_MS, lambda: delete_after_step(dialog))
    else:
        dialog.deleteLater()


def is_within_step():
    return QtCore.QThread.currentThread().loopLevel() > 1
