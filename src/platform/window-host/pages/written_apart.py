"""
How much the engine has to write down is up to a page, and nobody can ask for its size before. So where
the system lets this process make a copy of itself, the copy has that work, and no window waits for it.
"""

import os
import signal
import sys
import threading

from qt import QtCore

WRITE_ONLY = QtCore.QIODevice.OpenModeFlag.WriteOnly
MOST_BYTES = 1_000_000
MOST_SECONDS = 10
# Of all windows, while somebody wants at once what is still being written.
PATIENCE_SECONDS = 1
WHOLE = b"."


def write_apart(things):
    """For each a function that gives what was written; None: that was too much."""
    if sys.platform != "linux":
        return [write_here(thing) for thing in things]
    pipes = [os.pipe() for _ in things]
    # Only one is made here, since this takes its time too.
    copy = os.fork()
    if copy == 0:
        write_and_end(things, [target for _, target in pipes])
    threading.Thread(target=os.waitpid, args=(copy, 0), daemon=True).start()
    for _, target in pipes:
        os.close(target)
    return [Reading(source).outcome for source, _ in pipes]


def write_here(thing):
    written = QtCore.QByteArray()
    QtCore.QDataStream(written, WRITE_ONLY) << thing
    return lambda: written if written.size() <= MOST_BYTES else None


class Reading(threading.Thread):
    def __init__(self, source):
        super().__init__(daemon=True)
        self.source = source
        self.written = None
        self.start()

    def run(self):
        """Closed before its end, it ends whoever writes there."""
        with open(self.source, "rb") as source:
            written = source.read(MOST_BYTES + 1)
        if len(written) <= MOST_BYTES and written.endswith(WHOLE):
            self.written = QtCore.QByteArray(written[: -len(WHOLE)])

    def outcome(self):
        self.join(PATIENCE_SECONDS)
        return self.written


def write_and_end(things, targets):
    """In the copy. Each has a further one to itself, so that none waits for a longer one."""
    try:
        signal.signal(signal.SIGPIPE, signal.SIG_DFL)
        for thing, target in zip(things, targets):
            if os.fork() == 0:
                # It may also wait for one of the threads, which no copy has.
                signal.alarm(MOST_SECONDS)
                for other in set(targets) - {target}:
                    os.close(other)
                file = QtCore.QFile()
                file.open(target, WRITE_ONLY)
                QtCore.QDataStream(file) << thing
                file.write(WHOLE)
                file.flush()
                break
    finally:
        os._exit(0)
