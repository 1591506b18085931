"""
The last input as desktops on Wayland tell of it: one message when a second has passed without any,
one when there is some again.
"""

import os
import select
import socket
import struct
import time

QUIET_MS = 1000
ANSWER_SECONDS = 2
MOST_BYTES = 65536
# Objects have the numbers that we give them, but for the first.
DISPLAY, REGISTRY, ANSWERED, NOTIFIER, SEAT, NOTICE = range(1, 7)
# What is asked of them, and what they tell, by the place in the list of each.
SYNC, GET_REGISTRY = 0, 1
BIND = 0
TELL_UNLESS_HELD_BACK, TELL = 1, 2
ERROR = OFFER = QUIET = 0


def idle():
    """Answers how the milliseconds since the last input are read."""
    desktop = Desktop()
    offers = desktop.read_offers()
    if NOTIFIER not in offers or SEAT not in offers:
        raise OSError("the desktop has no messages about it")
    # A film holds back the older kind, also when nobody is there any more to see it.
    kind = TELL if desktop.bind(offers[NOTIFIER], NOTIFIER, 2) == 2 else TELL_UNLESS_HELD_BACK
    desktop.bind(offers[SEAT], SEAT, 1)
    desktop.ask(NOTIFIER, kind, struct.pack("=III", NOTICE, QUIET_MS, SEAT))
    quiet_since = None

    def read():
        nonlocal quiet_since
        for source, event, _ in desktop.told():
            if source == NOTICE:
                quiet_since = time.monotonic() if event == QUIET else None
        return 0 if quiet_since is None else QUIET_MS + (time.monotonic() - quiet_since) * 1000

    return read


class Desktop:
    KINDS = {b"ext_idle_notifier_v1": NOTIFIER, b"wl_seat": SEAT}

    def __init__(self):
        self.arrived = b""
        self.socket = socket.socket(socket.AF_UNIX)
        self.socket.settimeout(ANSWER_SECONDS)
        folder = os.environ.get("XDG_RUNTIME_DIR", "")
        self.socket.connect(os.path.join(folder, os.environ["WAYLAND_DISPLAY"]))

    def read_offers(self):
        """What it has of the kinds: its number, name and version."""
        self.ask(DISPLAY, GET_REGISTRY, struct.pack("=I", REGISTRY))
        self.ask(DISPLAY, SYNC, struct.pack("=I", ANSWERED))
        offers = {}
        while True:
            self.wait()
            for source, event, values in self.told():
                if source == ANSWERED:
                    return offers
                if source == REGISTRY and event == OFFER:
                    number, length = struct.unpack_from("=II", values)
                    name, [version] = values[8 : 7 + length], struct.unpack("=I", values[-4:])
                    offers.setdefault(self.KINDS.get(name), (number, name, version))

    def bind(self, offer, own, newest):
        """Answers the version that both know."""
        number, name, theirs = offer
        version = min(theirs, newest)
        text = struct.pack("=I", len(name) + 1) + name + bytes(4 - len(name) % 4)
        values = struct.pack("=I", number) + text + struct.pack("=II", version, own)
        self.ask(REGISTRY, BIND, values)
        return version

    def ask(self, target, request, values):
        self.socket.sendall(struct.pack("=IHH", target, request, 8 + len(values)) + values)

    def wait(self):
        data = self.socket.recv(MOST_BYTES)
        if not data:
            raise ConnectionResetError("the desktop has ended")
        self.arrived += data

    def told(self):
        """Whatever has arrived: who tells, which of its events, and the values."""
        while select.select([self.socket], [], [], 0)[0]:
            self.wait()
        while len(self.arrived) >= 8:
            source, event, size = struct.unpack_from("=IHH", self.arrived)
            if len(self.arrived) < size:
                break
            values, self.arrived = self.arrived[8:size], self.arrived[size:]
            if source == DISPLAY and event == ERROR:
                raise OSError(f"the desktop refused it: {values[12:].decode(errors='replace')}")
            yield source, event, values
