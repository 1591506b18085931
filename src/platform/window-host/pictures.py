"""Pictures as they cross the pipe: PNG in base64. And pages on paper."""

import base64

from pages import Setting, pages
from qt import QtCore, QtGui
from wire import Later, Refusal, operation

PAPER_SECONDS = 60


def icon_from(parts, template):
    icon = QtGui.QIcon()
    smooth = QtCore.Qt.TransformationMode.SmoothTransformation
    for part in parts:
        image = QtGui.QPixmap()
        image.loadFromData(base64.b64decode(part["png"]), "PNG")
        size = QtCore.QSize(part["width"], part["height"])
        if image.size() != size:
            image = image.scaled(size, transformMode=smooth)
        image.setDevicePixelRatio(part["scaleFactor"])
        icon.addPixmap(image)
    icon.setIsMask(template)
    return icon


@operation("page.picture")
def take_picture(page):
    data = QtCore.QBuffer()
    data.open(QtCore.QIODevice.OpenModeFlag.WriteOnly)
    if not pages[page].view.grab().save(data, "PNG"):
        raise Refusal("failed", "the page shows nothing")
    return base64.b64encode(bytes(data.data())).decode()


@operation("page.pdf")
def print_pdf(page, landscape, backgrounds, **_paper):
    later = Later(seconds=PAPER_SECONDS)

    def printed(data):
        if len(data):
            later.answer(base64.b64encode(bytes(data)).decode())
        else:
            later.refuse("failed", "the page could not be printed")

    orientation = QtGui.QPageLayout.Orientation
    layout = QtGui.QPageLayout(
        QtGui.QPageSize(QtGui.QPageSize.PageSizeId.A4),
        orientation.Landscape if landscape else orientation.Portrait,
        QtCore.QMarginsF(10, 10, 10, 10),
        QtGui.QPageLayout.Unit.Millimeter,
    )
    pages[page].settings().setAttribute(Setting.PrintElementBackgrounds, backgrounds)
    pages[page].printToPdf(printed, layout)
    return later
