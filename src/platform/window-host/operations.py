"""All that the main side may ask for: loading a module enters its operations."""

import pages
import sessions
import windows
from wire import operation


def facts():
    return {"displays": [], "notifications": False}


@operation("ping")
def ping():
    return None
