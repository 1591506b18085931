"""
On Linux, finds the process from which Chromium starts the processes of all pages. If it exits, no page can be
shown any more, and Qt doesn't report that.
"""

import os

from qt import QtCore
from wire import end_at_once, tell

ENDS = QtCore.QSocketNotifier.Type.Read
# The id of that process, and the notifier that is called when it exits. Both are set by the first page.
starter = None
watch = None


def started_processes():
    """Returns the ids of the processes in which pages, frames and PDF viewers are shown."""
    try:
        with open(f"/proc/{starter}/task/{starter}/children", encoding="utf-8") as children:
            return [int(process) for process in children.read().split()]
    except OSError:  # No page has loaded yet, or this isn't Linux.
        return []


def know_starter_of(page):
    global watch, starter
    if watch is not None or not hasattr(os, "pidfd_open"):
        return
    process = page.renderProcessPid()
    try:
        # Doesn't use psutil, which takes 2 MB and which only external pages need otherwise.
        with open(f"/proc/{process}/stat", encoding="utf-8") as stat:
            starter = int(stat.read().rpartition(")")[2].split()[1])
    except OSError:  # The page has no process, or it has exited.
        return
    watch = QtCore.QSocketNotifier(os.pidfd_open(starter), ENDS)
    watch.activated.connect(end_host)
    if os.path.samefile(f"/proc/{process}/ns/user", "/proc/self/ns/user"):
        tell("pages.half-walled")


def end_host():
    tell("fault", text="what starts the processes of all pages has ended")
    end_at_once()
