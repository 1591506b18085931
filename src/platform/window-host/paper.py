"""Pages on paper, and as PDF files."""

import base64
import json

from page_scripts import APART
from pages import Setting, pages
from qt import QtCore, QtGui, QtPrintSupport
from wire import Later, Refusal, operation

Orientation = QtGui.QPageLayout.Orientation
Unit = QtGui.QPageLayout.Unit
# Many pages of text take their time; whoever wants to wait less long says so.
PDF_SECONDS = 150
# Python would take them away from under the engine, which may need them longer than their page.
devices = set()

# The engine has no words for what only a style can tell.
STYLE = """{
  globalThis.paper = new CSSStyleSheet();
  paper.replaceSync(%s);
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, paper];
}"""
UNSTYLE = """{
  document.adoptedStyleSheets = document.adoptedStyleSheets.filter(sheet => sheet !== paper);
}"""


def dress(page, style):
    page.runJavaScript(STYLE % json.dumps(style), APART)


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


@operation("page.pdf")
def print_pdf(page, landscape, backgrounds, scale, size, ranges, ownSize, margins):
    entry, later = pages[page], Later(seconds=PDF_SECONDS)
    if entry.is_leaving_document():
        raise Refusal("failed", "the page is about to show another document")
    chosen = QtGui.QPageRanges.fromString(ranges)
    if ranges.strip() and chosen.isEmpty():
        raise Refusal("failed", "these are no pages to print")
    orientation = Orientation.Landscape if landscape else Orientation.Portrait
    edges = QtCore.QMarginsF(*(margins[side] for side in ("left", "top", "right", "bottom")))
    layout = QtGui.QPageLayout(size_of(size), orientation, edges, Unit.Inch)

    def printed(data):
        undress(entry)
        if len(data):
            later.answer(base64.b64encode(bytes(data)).decode())
        else:
            later.refuse("failed", "the page could not be printed")

    dress(entry, style_of(scale, None if ownSize else layout))
    entry.settings().setAttribute(Setting.PrintElementBackgrounds, backgrounds)
    entry.printToPdf(printed, layout, chosen)
    entry.printing = later
    entry.hold()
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
    device.setPageOrientation(Orientation.Landscape if landscape else Orientation.Portrait)
    if colour is not None:
        modes = QtPrintSupport.QPrinter.ColorMode
        device.setColorMode(modes.Color if colour else modes.GrayScale)

    def printed(done):
        undress(entry)
        devices.discard(device)
        entry.view.printFinished.disconnect(printed)
        later.answer("printed" if done else "failed")

    def begin():
        if entry.is_leaving_document():
            later.answer("failed")
            return
        dress(entry, style_of(scale))
        entry.settings().setAttribute(Setting.PrintElementBackgrounds, backgrounds)
        entry.view.printFinished.connect(printed)
        devices.add(device)
        entry.view.print(device)
        entry.printing = later
        entry.hold()

    if silent:
        begin()
        return later
    # Goes when the page goes out of sight.
    dialog = QtPrintSupport.QPrintDialog(device, entry.view)
    dialog.accepted.connect(begin)
    dialog.rejected.connect(lambda: later.answer("cancelled"))
    dialog.finished.connect(dialog.deleteLater)
    dialog.open()
    return later
