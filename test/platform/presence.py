"""What systems tell of the person and the computer, played where the tests don't run on them."""

import ctypes
import os
import socket
import struct
import sys
import tempfile
import threading
import unittest
from unittest import mock

sys.path.insert(0, sys.argv.pop(1))
from computer import presence
from played import Played


class Telling(Played):
    def setUp(self):
        self.told = []
        tell = lambda _, **args: self.told.append(args.get("what") or args["text"])
        self.replace("computer.presence.tell", tell)


class OnWindows(Telling):
    POWER, SESSION, END = 0x218, 0x2B1, 0x16

    def setUp(self):
        super().setUp()
        self.replace("ctypes.WINFUNCTYPE", ctypes.CFUNCTYPE)
        self.replace("ctypes.WinError", lambda: OSError(5, "Access is denied"))
        self.windows = self.replace("ctypes.windll", mock.MagicMock())
        self.windows.user32.CreateWindowExW.return_value = 7
        self.windows.user32.DefWindowProcW.return_value = 1
        self.power(mains=1)
        from computer.win32 import presence as system

        self.system = system
        self.replace("computer.win32.presence.time.sleep", lambda _: None)

    def power(self, mains):
        def answer(status):
            status._obj.line = mains
            return 1

        self.windows.kernel32.GetSystemPowerStatus.side_effect = answer

    def hear(self, message, what):
        [(_, _, work), _] = self.windows.user32.SetWindowLongPtrW.call_args
        self.assertEqual(work(7, message, what, 0), 1)

    def test_tells_what_its_messages_say(self):
        self.system.watch(presence.Computer())
        for message, what, told in (
            (self.SESSION, 7, ["lock-screen"]),
            (self.SESSION, 8, ["unlock-screen"]),
            (self.SESSION, 1, []),
            (self.POWER, 0x4, ["suspend"]),
            (self.POWER, 0x12, ["resume"]),
            (self.END, 0, []),
            (self.END, 1, ["shutdown"]),
        ):
            self.told.clear()
            self.hear(message, what)
            self.assertEqual(self.told, told, (message, what))

    def test_tells_of_the_battery_when_it_changes(self):
        self.system.watch(presence.Computer())
        for mains in (1, 0, 0, 255, 1):
            self.power(mains)
            self.hear(self.POWER, 0xA)
        self.assertEqual(self.told, ["on-battery", "on-mains"])

    def test_tells_the_rest_where_the_lock_is_refused(self):
        self.windows.wtsapi32.WTSRegisterSessionNotification.return_value = 0
        self.system.watch(presence.Computer())
        self.hear(self.POWER, 0x4)
        self.assertIn("when its screen is locked", self.told[0])
        self.assertEqual(self.told[1:], ["suspend"])

    def test_counts_the_time_since_the_last_input(self):
        def answer(last):
            last._obj.at_ms = 2**32 - 500
            return last._obj.size == 8

        self.windows.user32.GetLastInputInfo.side_effect = answer
        self.windows.kernel32.GetTickCount.return_value = 1500
        self.assertEqual(self.system.idle()(), 2000)
        self.windows.user32.GetLastInputInfo.side_effect = lambda _: 0
        self.assertRaises(OSError, self.system.idle())

    def test_stays_awake_until_let_go(self):
        state = self.windows.kernel32.SetThreadExecutionState
        self.system.hold("display", "Kelvora")()
        self.system.hold("computer", "Kelvora")()
        wanted = [0x80000003, 0x80000000, 0x80000001, 0x80000000]
        self.assertEqual([call.args[0] for call in state.call_args_list], wanted)
        state.return_value = 0
        self.assertRaises(OSError, self.system.hold, "display", "Kelvora")


class OnMacOS(Telling):
    """Its objects are names here, and what is sent to them is kept."""

    def setUp(self):
        super().setUp()
        from computer.darwin import presence as system

        self.system = system
        self.sent = []
        self.library = mock.MagicMock()
        self.library.objc_allocateClassPair.return_value = 5
        self.library.sel_registerName.return_value = 6
        self.replace("computer.darwin.presence.objc", lambda: self.library)
        self.replace("computer.darwin.presence.class_named", lambda name: 4)
        self.replace("computer.darwin.presence.text", lambda words: words)
        self.replace("computer.darwin.presence.send", self.send)
        self.replace("computer.darwin.presence.QtCore.QTimer", mock.MagicMock())
        self.frameworks = self.replace("computer.darwin.presence.framework", mock.MagicMock())()

    def send(self, receiver, message, *values, answer=None):
        self.sent.append((message, values))
        return self.notice if message == b"UTF8String" else receiver

    def test_tells_what_its_notices_say(self):
        self.system.watch(presence.Computer())
        [(_, _, hear, _), _] = self.library.class_addMethod.call_args
        added = [values for message, values in self.sent if message.startswith(b"addObserver")]
        for _, _, name, *_ in added:
            self.notice = name.encode()
            hear(1, 2, 3)
        locks = ["lock-screen", "unlock-screen"]
        told = ["suspend", "resume", "shutdown", *locks, *locks]
        self.assertEqual(self.told, told)

    def test_stays_awake_until_let_go(self):
        create = self.frameworks.IOPMAssertionCreateWithName
        self.replace("computer.darwin.presence.text", lambda words: 8)
        create.return_value = 0
        self.system.hold("display", "Kelvora")()
        self.frameworks.IOPMAssertionRelease.assert_called_once()
        create.return_value = -536870206
        self.assertRaises(OSError, self.system.hold, "display", "Kelvora")


class OnWayland(Telling):
    REGISTRY, ANSWERED, NOTICE = 2, 3, 6

    def setUp(self):
        super().setUp()
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        place = {"XDG_RUNTIME_DIR": folder.name, "WAYLAND_DISPLAY": "wayland-1"}
        patch = mock.patch.dict(os.environ, place)
        patch.start()
        self.addCleanup(patch.stop)
        self.door = socket.create_server(f"{folder.name}/wayland-1", family=socket.AF_UNIX)
        self.addCleanup(self.door.close)
        from computer.linux import wayland_idle

        self.system = wayland_idle

    def event(self, source, kind, values=b""):
        return struct.pack("=IHH", source, kind, 8 + len(values)) + values

    def idle(self, **offers):
        def serve():
            self.desktop, _ = self.door.accept()
            self.addCleanup(self.desktop.close)
            for number, (name, version) in enumerate(offers.items()):
                text = name.encode() + bytes(4 - len(name) % 4)
                values = struct.pack("=II", number, len(name) + 1) + text
                announced = self.event(self.REGISTRY, 0, values + struct.pack("=I", version))
                self.desktop.sendall(announced)
            self.desktop.sendall(self.event(self.ANSWERED, 0, bytes(4)))

        thread = threading.Thread(target=serve)
        thread.start()
        try:
            return self.system.idle()
        finally:
            thread.join()

    def test_counts_from_when_the_person_stopped(self):
        for version, kind in ((1, 1), (2, 2), (3, 2)):
            read = self.idle(wl_output=4, wl_seat=9, ext_idle_notifier_v1=version)
            *_, asked = struct.iter_unpack("=IHHIII", self.desktop.recv(999)[-20:])
            self.assertEqual(asked[:2], (4, kind))
            self.assertEqual(read(), 0)
            quiet, active = (self.event(self.NOTICE, kind) for kind in (0, 1))
            self.desktop.sendall(quiet + active + quiet[:5])
            self.assertEqual(read(), 0)
            self.desktop.sendall(quiet[5:])
            self.assertGreaterEqual(read(), 1000)

    def test_says_that_a_desktop_tells_nothing(self):
        self.assertRaises(OSError, self.idle, wl_seat=9)


unittest.main()
