"""All that the main side may ask for: loading a module enters its operations."""

import sys

import letters
from computer import accent, clipboard, device_access, displays, folders, login_items, network
from computer import notifications, outside, presence
from files import dragged_data, dragging, printing
from keyboard import kept_keys
from limits import flood_guard
from pages import finding, pictures
from pages.operations import destroy_page
from pages.page import pages
from qt import BINDING
from questions import dialogs
from questions.leaving import stay_words
from sessions import clearing, requests, schemes, session
from windows import mac, menus, taskbar, trays, views
from windows.operations import delete_all, destroy as destroy_window
from windows.window import windows
from wire import end_at_once, operation, tell_fault


def begin(application):
    """Starts to watch the computer; answers what the main side hears of it first."""
    application.installTranslator(stay_words)
    attempt(presence.begin, application)
    displays.watch(application)
    accent.watch(application)
    mac.watch_dock(application)
    dragged_data.begin()
    return {
        "binding": BINDING,
        "displays": displays.displays(),
        "accent": accent.accent(),
        "folders": folders.folders(),
        "notifications": attempt(notifications.begin, application) is True,
    }


def attempt(begin, application):
    """Windows are shown all the same where the desktop's services are not as expected."""
    try:
        return begin(application)
    except Exception:
        tell_fault(*sys.exc_info())
        return None


def end():
    flood_guard.end()
    for window in list(windows):
        destroy_window(window)
    for page in list(pages.values()):
        destroy_page(page)
    # Also those that still wait to be replaced: Python would take their parts away before them.
    delete_all()
    printing.finish()  # Before what may take so long that this process is ended.
    are_closed = session.close_all()
    presence.end()
    if not are_closed:
        end_at_once()


@operation("ping")
def ping():
    return None
