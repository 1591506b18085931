"""Pages on paper, and as PDF files."""

import base64
import contextlib
import json
import os
import sys
import typing

from files import pdf_viewer
from files.print_dialog import PrintDialog
from files.shown_dialogs import show_dialog
from limits.processes import bound_memory
from many_bytes import in_parts
from pages.page import Setting, pages
from pages.scripts import APART
from qt import QtCore, QtGui, QtPrintSupport
from wire import Later, Refusal, last_longer, operation

Orientation = QtGui.QPageLayout.Orientation
Unit = QtGui.QPageLayout.Unit
# Many pages of text take their time; whoever wants to wait less long says so.
PDF_SECONDS = 150
MARGINS = QtCore.QMarginsF(10, 10, 10, 10)
DOTS_PER_INCH = 300
# A printer may have many more than a person sees.
MOST_DOTS = QtCore.QSize(7000, 7000)
WRITE_ONLY = QtCore.QIODevice.OpenModeFlag.WriteOnly
PDF_END = b"%%EOF\n"
KEEP_ASPECT = QtCore.Qt.AspectRatioMode.KeepAspectRatio
ALL = QtGui.QPageRanges()
DRAWER = os.path.join(os.path.dirname(os.path.dirname(__file__)), "sheets.py")
# Those whose sheets are not all drawn.
under_way = set()

# The engine has no words for what only a style can tell. Of a page that has a PDF file in a frame it
# would print the viewer's tools alone.
STYLE = """{
  const files = [...document.querySelectorAll('iframe')].filter(
    frame => frame.contentDocument?.contentType === 'application/pdf');
  globalThis.aside = files.map(file => [document.createComment(''), file]);
  for (const [place, file] of aside) file.replaceWith(place);
  globalThis.paper = new CSSStyleSheet();
  paper.replaceSync(%s);
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, paper];
}"""
UNSTYLE = """{
  for (const [place, file] of aside) place.replaceWith(file);
  document.adoptedStyleSheets = document.adoptedStyleSheets.filter(sheet => sheet !== paper);
}"""

# A PDF file is shown by a page of the engine's own, which it would print in place of the file. Read
# once more, as the page itself would, mostly from the session's cache.
READ_FILE = """(() => {
  const shown = %s;
  if (shown.contentType !== 'application/pdf') return null;
  if (shown.known === null && !shown.viewer.closed) {
    shown.ask();  // It may have come only now.
    return 'waits';
  }
  const request = new XMLHttpRequest();
  request.open('GET', shown.location.href, false);
  request.overrideMimeType('text/plain; charset=x-user-defined');
  try {
    request.send();
  } catch {
    return ' ';
  }
  // Some sites give it only once, and then say so.
  const isFile = request.responseText.slice(0, 1024).includes('%%PDF-');
  const parts = isFile ? request.responseText.match(/[^]{1,30000}/g) : [];
  const bytes = part => String.fromCharCode(...Array.from(part, letter => letter.charCodeAt(0) & 255));
  return `${btoa(parts.map(bytes).join(''))} ${shown.known?.password ?? ''}`;
})()"""
# So often, and after how long, it is asked whether the viewer has answered.
LOOKS, LOOK_MS = 100, 200
# Its button for printing stands in the frame that shows it. Noted as the person asks: while they choose
# a printer they may go on to something else.
NOTE_USED = """{
  const { contentType, location, defaultView } = document.activeElement?.contentDocument ?? document;
  const used = globalThis.used = { contentType, location: { href: location.href } };
  if (contentType === 'application/pdf' && defaultView[0]) {
    used.known = null;
    used.viewer = defaultView[0];
    used.ask = () => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = ({ data }) => used.known = data;
      used.viewer.postMessage({ word: %s }, %s, [port2]);
    };
    used.ask();
  }
}""" % (json.dumps(pdf_viewer.WORD), json.dumps(pdf_viewer.ORIGIN))


def dress(page, style, then):
    page.runJavaScript(STYLE % json.dumps(style), APART, then)


def undress(page):
    if page.number in pages:  # Its end, too, ends the printing.
        page.runJavaScript(UNSTYLE, APART)


def style_of(scale, layout=None):
    style = f"@media print {{ html {{ zoom: {scale} }} }}"
    if layout is not None:
        paper = layout.fullRect(Unit.Inch)
        style += f"@page {{ size: {paper.width()}in {paper.height()}in !important }}"
    return style


def size_of(size):
    if isinstance(size, str):
        return QtGui.QPageSize(getattr(QtGui.QPageSize.PageSizeId, size))
    inches = QtCore.QSizeF(size["width"], size["height"])
    return QtGui.QPageSize(inches, QtGui.QPageSize.Unit.Inch)


class Made(typing.NamedTuple):
    # Empty when it could not be made.
    data: bytes
    # Which of its pages are meant.
    ranges: QtGui.QPageRanges = ALL
    password: str = ""


def make_pdf(entry, layout, ranges, style, backgrounds, shown, made):
    """Hands the file over. `shown`: where one may stand already."""

    def printed(data):
        undress(entry)
        made(Made(data))

    def begin():
        may_print = entry.printing.can_begin()
        if may_print:
            entry.settings().setAttribute(Setting.PrintElementBackgrounds, backgrounds)
            entry.printToPdf(printed, layout, ranges)
            entry.printing.hold()
        else:
            printed(b"")
        return may_print

    def go_on(_):
        entry.printing.once_still(begin) if entry.is_from_outside else begin()

    def print_or_take(file, looks):
        if file == "waits" and looks > 0:
            QtCore.QTimer.singleShot(LOOK_MS, lambda: look(looks - 1))
        elif file and file != "waits":
            data, _, password = file.partition(" ")
            made(Made(base64.b64decode(data), ranges, password))
        elif not file and entry.printing.can_begin():
            # Once it stands still, newer engines would leave it as it is.
            dress(entry, style, go_on)
        else:
            made(Made(b""))

    def look(looks):
        if entry.number in pages:
            entry.runJavaScript(READ_FILE % shown, APART, lambda file: print_or_take(file, looks))

    look(LOOKS)


@operation("page.pdf")
def print_pdf(page, landscape, backgrounds, scale, size, ranges, ownSize, margins):
    entry, later = pages[page], Later(seconds=PDF_SECONDS)
    if not entry.printing.can_begin():
        raise Refusal("failed", "the page is about to go or to show another document")
    chosen = QtGui.QPageRanges.fromString(ranges)
    if ranges.strip() and chosen.isEmpty():
        raise Refusal("failed", "these are no pages to print")
    orientation = Orientation.Landscape if landscape else Orientation.Portrait
    edges = QtCore.QMarginsF(*(margins[side] for side in ("left", "top", "right", "bottom")))
    layout = QtGui.QPageLayout(size_of(size), orientation, edges, Unit.Inch)

    def made(pdf):
        if len(pdf.data):
            later.answer(in_parts(bytes(pdf.data)))
        else:
            later.refuse("failed", "the page could not be printed")

    style = style_of(scale, None if ownSize else layout)
    make_pdf(entry, layout, chosen, style, backgrounds, "document", made)
    entry.printing.later = later
    return later


@operation("page.print")
def print_page(page, silent, backgrounds, landscape, printer, colour, scale):
    entry = pages[page]
    known = QtPrintSupport.QPrinterInfo
    chosen = known.defaultPrinter() if printer is None else known.printerInfo(printer)
    if chosen.isNull() and (silent or printer is not None):
        return "no-printer"
    later = Later()
    device = QtPrintSupport.QPrinter(chosen)
    device.setResolution(DOTS_PER_INCH)
    device.setPageMargins(MARGINS, Unit.Millimeter)
    device.setPageOrientation(Orientation.Landscape if landscape else Orientation.Portrait)
    if colour is not None:
        modes = QtPrintSupport.QPrinter.ColorMode
        device.setColorMode(modes.Color if colour else modes.GrayScale)

    def begin():
        if not entry.printing.can_begin():
            later.answer("failed")
            return
        layout, ranges = device.pageLayout(), device.pageRanges()

        def made(pdf):
            entry.printing.later = None  # From now on the page may go.
            if takes_file(device) and pdf.ranges.isEmpty():
                is_written = write_file(device.outputFileName(), pdf.data)
                later.answer("printed" if is_written else "failed")
            else:
                Sheets(pdf, device, later)

        style = style_of(scale, layout)
        make_pdf(entry, layout, ranges, style, backgrounds, "globalThis.used", made)
        entry.printing.later = later

    entry.runJavaScript(NOTE_USED, APART)
    if silent:
        begin()
        return later
    # Goes when its window goes out of sight.
    dialog = PrintDialog(device)
    entry.view.adopt(dialog)
    dialog.accepted.connect(begin)
    dialog.rejected.connect(lambda: later.answer("cancelled"))
    show_dialog(dialog)
    return later


def takes_file(device):
    """The engine's own file has its text and is small. It has each page once, as the page shows it."""
    known = QtPrintSupport.QPrinter
    return (
        device.outputFormat() == known.OutputFormat.PdfFormat
        and device.copyCount() == 1
        and device.pageOrder() == known.PageOrder.FirstPageFirst
        and device.colorMode() == known.ColorMode.Color
    )


def write_file(path, data):
    file = QtCore.QSaveFile(path)
    return len(data) > 0 and file.open(WRITE_ONLY) and commit_file(file, file.write(data) == len(data))


def commit_file(file, is_complete):
    """
    Gives a `QSaveFile` its name, where it replaces an older file. Returns False and keeps the older file if
    the new one is incomplete, because Qt itself would save what fitted onto a full disk.
    """
    if not is_complete or not file.flush():
        file.cancelWriting()
    is_saved = file.commit()
    if is_saved:
        flush_folder_of(file.fileName())
    return is_saved


def flush_folder_of(path):
    """Makes a new name outlast a power failure, for which Qt flushes only the file itself."""
    if sys.platform == "win32":
        return  # Python can't open folders there.
    with contextlib.suppress(OSError):  # Some disks can't flush folders.
        folder = os.open(os.path.dirname(path), os.O_RDONLY)
        try:
            os.fsync(folder)
        finally:
            os.close(folder)


def has_end(file):
    """Where a full disk has not taken all of a sheet, Qt leaves out the rest of the PDF, and says nothing."""
    file.flush()
    os.lseek(file.handle(), max(file.size() - len(PDF_END), 0), os.SEEK_SET)
    return os.read(file.handle(), len(PDF_END)) == PDF_END


def order_of(count, ranges, device):
    """Which page each sheet shows, as the person chose it; many a printer copies by itself."""
    order = [page for page in range(count) if ranges.isEmpty() or ranges.contains(page + 1)]
    if device.pageOrder() == QtPrintSupport.QPrinter.PageOrder.LastPageFirst:
        order.reverse()
    copies = 1 if device.supportsMultipleCopies() else device.copyCount()
    if device.collateCopies():
        return order * copies
    return [page for page in order for _ in range(copies)]


class Sheets(QtCore.QObject):
    """A PDF on its way to a printer. The engine's own way leaves no margins and cuts off the edges."""

    def __init__(self, pdf, device, later):
        super().__init__(QtCore.QCoreApplication.instance())
        under_way.add(self)
        self.device, self.later = device, later
        # What is drawn on: the printer, or a writer of the file that was chosen in its place.
        self.paper, self.file = device, None
        self.ranges = pdf.ranges
        self.painter = QtGui.QPainter()
        self.sheet = 0
        # Of all pages, once they are known.
        self.sizes = None
        # Of the answer that has begun to come.
        self.length = None
        self.drawer = QtCore.QProcess(self)
        self.drawer.readyReadStandardOutput.connect(self.hear)
        self.drawer.stateChanged.connect(self.hear_end)
        self.drawer.start(sys.executable, [*sys.orig_argv[1:-1], DRAWER])
        bound_memory(self.drawer.processId())
        self.drawer.write(json.dumps([pdf.password, len(pdf.data)]).encode() + b"\n")
        self.drawer.write(pdf.data)

    def hear_end(self, state):
        if state == QtCore.QProcess.ProcessState.NotRunning:
            self.end(False)

    def hear(self):
        if self.length is None and self.drawer.canReadLine():
            self.length = int(bytes(self.drawer.readLine()))
        if self.length is None or self.drawer.bytesAvailable() < self.length:
            return
        answer, self.length = bytes(self.drawer.read(self.length)), None
        if self.sizes is None:
            self.sizes = [QtCore.QSizeF(*size) for size in json.loads(answer)]
            self.order = order_of(len(self.sizes), self.ranges, self.device)
            # The file has its margins already.
            self.device.setFullPage(True)
            self.ask() if self.order and self.begin() else self.end(False)
        else:
            self.draw(QtGui.QImage.fromData(answer))

    def begin(self):
        if self.device.outputFileName():
            self.file = QtCore.QSaveFile(self.device.outputFileName())
            if not self.file.open(WRITE_ONLY):
                return False
            self.paper = QtGui.QPdfWriter(self.file)
            self.paper.setResolution(DOTS_PER_INCH)
            self.paper.setPageLayout(self.device.pageLayout())
        self.turn()
        return self.painter.begin(self.paper)

    def size(self):
        return self.sizes[self.order[self.sheet]]

    def turn(self):
        """A file may have wide pages among others, whatever way the paper lay when it was chosen."""
        size = self.size()
        is_wide = size.width() > size.height()
        self.paper.setPageOrientation(Orientation.Landscape if is_wide else Orientation.Portrait)

    def place(self):
        """Of the sheet, in the middle of its paper."""
        whole = QtCore.QRectF(self.paper.pageLayout().fullRectPixels(self.paper.resolution()))
        place = QtCore.QRectF(QtCore.QPointF(), self.size().scaled(whole.size(), KEEP_ASPECT))
        place.moveCenter(whole.center())
        return place

    def ask(self):
        """For one at a time: the windows go on meanwhile."""
        size = self.place().size().toSize()
        size.scale(size.boundedTo(MOST_DOTS), KEEP_ASPECT)
        self.drawer.write(b"%d %d %d\n" % (self.order[self.sheet], size.width(), size.height()))

    def draw(self, picture):
        if self.device.colorMode() == QtPrintSupport.QPrinter.ColorMode.GrayScale:
            picture.convertTo(QtGui.QImage.Format.Format_Grayscale8)
        self.painter.drawImage(self.place(), picture)
        self.sheet += 1
        if self.sheet < len(self.order):
            self.turn()
            self.paper.newPage()
            self.ask()
        else:
            self.end(self.painter.end())

    def end(self, is_drawn):
        if self not in under_way:
            return
        under_way.discard(self)
        self.drawer.kill()
        self.drawer.waitForFinished()
        if self.painter.isActive():
            if self.file is None:
                self.device.abort()
            self.painter.end()
        is_done = is_drawn if self.file is None else commit_file(self.file, is_drawn and has_end(self.file))
        self.later.answer("printed" if is_done else "failed")
        self.deleteLater()


def finish_some():
    """
    Continues printing for up to a second while the app exits. Returns False if everything has been printed.
    """
    if not under_way:
        return False
    last_longer()
    next(iter(under_way)).drawer.waitForReadyRead(1000)
    return True
