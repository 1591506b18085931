"""All that the main side may ask for: loading a module enters its operations."""

import dialogs
import menus
import notifications
import pages
import pictures
import presence
import sessions
import surroundings
import windows
from wire import operation

__all__ = ["begin", "dialogs", "menus", "pages", "pictures", "sessions", "windows"]


def begin(application):
    """Starts to watch the computer; answers what the main side hears of it first."""
    presence.begin(application)
    surroundings.watch_displays(application)
    return {
        "displays": surroundings.displays(),
        "notifications": notifications.begin(application),
    }


@operation("ping")
def ping():
    return None
