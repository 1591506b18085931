"""Another program, at the screen's upper left corner, out of which a list of no files is dragged."""

import sys

sys.path.append(sys.path[0] + "/../../src/platform/window-host")
from qt import QtCore, QtGui, QtWidgets


class Source(QtWidgets.QWidget):
    def mousePressEvent(self, _event):
        drag, data = QtGui.QDrag(self), QtCore.QMimeData()
        data.setData("text/uri-list", b"")
        drag.setMimeData(data)
        drag.exec(QtCore.Qt.DropAction.CopyAction)
        print("dragged", flush=True)


application = QtWidgets.QApplication(sys.argv)
source = Source()
source.setWindowFlags(QtCore.Qt.WindowType.X11BypassWindowManagerHint)
source.setGeometry(0, 0, 50, 50)
source.show()
application.exec()
