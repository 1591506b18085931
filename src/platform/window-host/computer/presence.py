"""Whether the person is there and what the computer is about to do."""

import contextlib
import sys
import time

from computer.this_system import module_for
from qt import QtCore
from wire import Refusal, operation, tell


def begin(application):
    system = module_for("presence")
    computer = Computer()
    Awake.hold = system.hold
    listener.watch = lambda: system.watch(computer)
    listener.start()
    try:
        LastInput(application, system.idle())
    except (OSError, Refusal) as error:
        computer.hides("when it was last used", error)


def end():
    listener.quit()
    listener.wait()


class LastInput(QtCore.QObject):
    """Tells each second in which the person did something."""

    def __init__(self, parent, read):
        super().__init__(parent)
        self.read = read
        self.at = -sys.maxsize
        self.look()
        self.timer = QtCore.QTimer(self, interval=1000)
        self.timer.timeout.connect(self.look_again)
        self.timer.start()

    def look(self):
        idle = self.read() / 1000
        at = time.monotonic() - idle
        # The same one seems to move a little, between the two clocks.
        if at > self.at + 0.1:
            tell("presence.input", idleSeconds=idle)
            self.at = at

    def look_again(self):
        with contextlib.suppress(OSError, Refusal):  # Counts as a second without input.
            self.look()


class Computer:
    """What a system says of itself, passed on."""

    on_battery = False

    def sleeps(self, begins):
        tell("presence.power", what="suspend" if begins else "resume")

    def ends(self, begins):
        if begins:
            tell("presence.power", what="shutdown")

    def locks(self, begins):
        # Told as often as it comes: some lockers never announce that the screen was unlocked.
        tell("presence.power", what="lock-screen" if begins else "unlock-screen")

    def runs_on_battery(self, on_battery):
        if on_battery != self.on_battery:
            self.on_battery = on_battery
            tell("presence.power", what="on-battery" if on_battery else "on-mains")

    def hides(self, what, error):
        tell("fault", text=f"this computer does not tell {what}: {error}")


class Listener(QtCore.QThread):
    """Apart from the windows, which a page may hold up just when the computer locks."""

    watch = None

    def run(self):
        stop = self.watch()
        self.exec()
        stop()


listener = Listener()


class Awake:
    """The one hold that keeps the computer from sleeping."""

    hold = None
    release = None


@operation("presence.keep-awake")
def keep_awake(what):
    # Forgotten first: a hold that ended with its service would stand in the way of every later one.
    release, Awake.release = Awake.release, None
    if release is not None:
        release()
    if what is not None:
        if Awake.hold is None:
            raise Refusal("unsupported")
        Awake.release = Awake.hold(what, QtCore.QCoreApplication.applicationName())
