"""Another program, at the screen's upper left corner, out of which the files that it is given are dragged."""

import sys

sys.path.append(sys.path[0] + "/../../src/platform/window-host")
from qt import QtCore, QtGui, QtWidgets


class Source(QtWidgets.QWidget):
    def mousePressEvent(self, _event):
        drag, data = QtGui.QDrag(self), QtCore.QMimeData()
        files = [QtCore.QUrl.fromLocalFile(file).toEncoded().data() for file in sys.argv[1:]]
        data.setData("text/uri-list", b"\r\n".join(files))
        drag.setMimeData(data)
        drag.exec(QtCore.Qt.DropAction.CopyAction)
        print("dragged", flush=True)


application = QtWidgets.QApplication(sys.argv)
source = Source()
source.setWindowFlags(QtCore.Qt.WindowType.X11BypassWindowManagerHint)
source.setGeometry(0, 0, 50, 50)
source.show()
application.exec()
