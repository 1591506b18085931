"""
Draws the pages of a PDF file for a printer. A small file can be made so that this takes for ever, so it is
done in a process of its own, which ends itself in time.

It reads the password and the file, and answers how large the pages are. Then each line it reads is a page with
the width and the height that it is to have in dots, and each answer is its picture.
"""

import faulthandler
import io
import json
import signal
import sys

from qt import QtCore, QtGui, QtPdf  # Knows where else packages may lie.

import pikepdf

# For one sheet, of a map perhaps.
MOST_SECONDS = 60
# Packed, and in half the time that the smallest takes.
QUICKLY = 80


def main():
    # The end of the session tells every process to end, while the windows still wait for what is printed.
    for name in ("SIGINT", "SIGTERM", "SIGHUP"):
        if hasattr(signal, name):
            signal.signal(getattr(signal, name), signal.SIG_IGN)
    given = sys.stdin.buffer
    password, length = json.loads(given.readline())
    data = given.read(length)
    # Nothing of Python's own would interrupt it.
    faulthandler.dump_traceback_later(MOST_SECONDS, exit=True)
    file = QtCore.QBuffer()
    file.setData(with_fields(data, password))
    file.open(QtCore.QIODevice.OpenModeFlag.ReadOnly)
    pdf = QtPdf.QPdfDocument(None)
    pdf.setPassword(password)
    pdf.load(file)
    sizes = [pdf.pagePointSize(page) for page in range(pdf.pageCount())]
    answer(json.dumps([[size.width(), size.height()] for size in sizes]).encode())
    for line in given:
        faulthandler.dump_traceback_later(MOST_SECONDS, exit=True)
        page, *size = map(int, line.split())
        answer(picture_of(pdf, page, QtCore.QSize(*size)))


def with_fields(data, password):
    """Those of a form. Qt leaves them out, but draws stamps, which have their look in the same place."""
    written = io.BytesIO()
    try:
        with pikepdf.open(io.BytesIO(data), password=password) as pdf:
            if "/AcroForm" not in pdf.Root:
                return data
            for page in pdf.pages:
                for part in page.get("/Annots", ()):
                    if part.get("/Subtype") == pikepdf.Name.Widget:
                        part.Subtype = pikepdf.Name.Stamp
            pdf.save(written)
    except Exception:
        return data  # Qt takes many a file that breaks the rules.
    return written.getvalue()


def picture_of(pdf, page, size):
    options = QtPdf.QPdfDocumentRenderOptions()
    options.setRenderFlags(QtPdf.QPdfDocumentRenderOptions.RenderFlag.Annotations)
    # A printer would see the edges of what lies on no ground.
    ground = QtGui.QImage(size, QtGui.QImage.Format.Format_RGB32)
    ground.fill(QtCore.Qt.GlobalColor.white)
    painter = QtGui.QPainter(ground)
    painter.drawImage(0, 0, pdf.render(page, size, options))
    painter.end()
    written = QtCore.QBuffer()
    ground.save(written, "PNG", QUICKLY)
    return written.data().data()


def answer(data):
    faulthandler.cancel_dump_traceback_later()
    sys.stdout.buffer.write(b"%d\n" % len(data) + data)
    sys.stdout.buffer.flush()


main()
