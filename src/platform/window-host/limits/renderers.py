"""
Limits the memory and the open files of every process that shows external content. Frames and PDF viewers may
have processes of their own, which Qt doesn't report. So this module checks all child processes of the one
from which Chromium starts them.
"""

from limits.processes import bound_memory, remove_limits
from pages.starter import started_processes
from qt import QtCore
from sessions.session import own_processes

# Some files make such a process use 800 MB more memory each second.
CHECK_MS = 250
# The checks stop when there has been no external process for a minute. They don't stop earlier, because the
# process of a page or frame starts only when its server has answered.
MAX_IDLE_CHECKS = 240

watches = []


def watch():
    """Called when a page or a frame is about to load, which may start a process."""
    if not watches:
        watches.append(RendererWatch(QtCore.QCoreApplication.instance()))
    watches[0].begin()


class RendererWatch(QtCore.QObject):
    def __init__(self, parent):
        super().__init__(parent)
        self.idle_checks = 0
        self.checks = QtCore.QTimer(self, interval=CHECK_MS)
        self.checks.timeout.connect(self._check)

    def begin(self):
        self.idle_checks = 0
        if not self.checks.isActive():
            self.checks.start()

    def _check(self):
        own = own_processes()
        external = set(started_processes()) - own
        for process in external:
            bound_memory(process)
        # A process may have been limited before one of our own pages was shown in it.
        for process in own:
            remove_limits(process)
        self.idle_checks = 0 if external else self.idle_checks + 1
        if self.idle_checks > MAX_IDLE_CHECKS:
            self.checks.stop()
