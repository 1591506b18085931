"""The end of Qt's own dialogs, whoever brings it about."""

from qt import QtCore, QtWidgets

AGAIN_MS = 100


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
    else:
        dialog.deleteLater()


def delete_after_step(dialog):
    if is_within_step():
        QtCore.QTimer.singleShot(AGAIN_MS, lambda: delete_after_step(dialog))
    else:
        dialog.deleteLater()


def is_within_step():
    return QtCore.QThread.currentThread().loopLevel() > 1
