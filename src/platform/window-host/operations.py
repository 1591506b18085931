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
from wire import end_at_once, last_longer, operation, tell_fault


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
    """
    Called when the main side has exited. Closes the sessions before it finishes printing, because printing
    can take long. If the user starts the app again meanwhile, sites would find their storage locked and lose
    everything that they store in that run.
    """
    flood_guard.end()
    for window in list(windows):
        destroy_window(window)
    for page in list(pages.values()):
        destroy_page(page)
    # Deletes also windows that still wait for their replacement, because Python would delete their widgets first.
    delete_all()
    if printing.under_way:
        last_longer()  # Otherwise slow sessions would have this process killed before it has printed everything.
    are_closed = session.close_all()
    while printing.finish_some():
        are_closed = are_closed or session.close_all()
    presence.end()
    if not are_closed:
        end_at_once()


@operation("ping")
def ping():
    return None
