"""How Qt's own dialogs come and go."""

from qt import QtCore, QtWidgets, soon

AGAIN_MS = 100


def show_dialog(dialog):
    """
    Shows the dialog, and lets it take the keyboard focus unless it has the attribute `WA_ShowWithoutActivating`.
    Never calls `exec`, so that the windows keep working and a lock can close the dialog.
    """
    dialog.finished.connect(lambda: end_dialog(dialog))
    dialog.show()
    if dialog.testAttribute(QtCore.Qt.WidgetAttribute.WA_ShowWithoutActivating):
        return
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
