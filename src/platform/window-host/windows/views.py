"""What the main side does with the views that stand above a window's page."""

from pages.page import pages
from qt import QtCore
from windows.window import windows
from wire import operation


def take_out(view):
    view.hide()
    view.setParent(None)


@operation("view.add")
def add_view(window, page):
    view = pages[page].view
    if view.parent() is not windows[window]:
        view.setParent(windows[window])
        view.show_if_wanted()
    view.raise_()
    windows[window].lay_filling_view()


@operation("view.remove")
def remove_view(page):
    take_out(pages[page].view)


@operation("view.place")
def place_view(page, bounds):
    area = (bounds[side] for side in ("x", "y", "width", "height"))
    pages[page].view.place(QtCore.QRect(*area))


@operation("view.show")
def show_view(page, visible):
    view = pages[page].view
    view.is_wanted = visible
    if view.parent() is not None:
        view.show_if_wanted()
