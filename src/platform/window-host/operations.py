"""All that the main side may ask for: loading a module enters its operations."""

import sys

import accent
import clearing
import clipboard
import device_access
import dialogs
import displays
import dragging
import finding
import flood_guard
import folders
import kept_keys
import language
import login_items
import mac
import menus
import network
import notifications
import outside
import pages
import paper
import pictures
import presence
import schemes
import session_requests
import sessions
import taskbar
import trays
import views
import windows
from qt import BINDING
from wire import end_at_once, operation, tell_fault


def begin(application):
    """Starts to watch the computer; answers what the main side hears of it first."""
    attempt(presence.begin, application)
    displays.watch(application)
    accent.watch(application)
    mac.watch_dock(application)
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
    for window in list(windows.windows):
        windows.destroy(window)
    for page in list(pages.pages):
        pages.destroy(page)
    # Also those that still wait to be replaced: Python would take their parts away before them.
    windows.delete_all()
    are_closed = sessions.close_all()
    presence.end()
    if not are_closed:
        end_at_once()


@operation("ping")
def ping():
    return None
