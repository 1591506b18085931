"""Files that the person drags out of a page into another program."""

from pages.page import pages
from qt import QtCore, QtGui, QtWidgets
from wire import Later, operation

Copy = QtCore.Qt.DropAction.CopyAction


def is_held():
    """Without a held button the drag would last until the next click."""
    return bool(QtWidgets.QApplication.mouseButtons() & QtCore.Qt.MouseButton.LeftButton)


@operation("page.drag")
def drag_file(page, file, picture):
    pages[page]  # Refuses for one that is gone.
    later = Later()

    def drag_out():
        if not is_held():
            return later.answer(False)
        # Not a child of the view: the page may go while the person still drags.
        drag, data = QtGui.QDrag(QtWidgets.QApplication.instance()), QtCore.QMimeData()
        data.setUrls([QtCore.QUrl.fromLocalFile(file)])
        drag.setMimeData(data)
        drag.setPixmap(QtGui.QPixmap(picture))
        later.answer(drag.exec(Copy) == Copy)

    # Ends with the drop: the operations that come meanwhile must not wait for it.
    QtCore.QTimer.singleShot(0, drag_out)
    return later
