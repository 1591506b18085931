"""Systems that let programs hear and see, or don't, played where the tests don't run on them."""

import ctypes
import sys
import unittest
from unittest import mock

sys.path.insert(0, sys.argv.pop(1))
from computer import device_access
from played import Played
from wire import Later, Refusal


class OnWindows(Played):
    """Its objects are tables of functions here, as they are there."""

    def setUp(self):
        self.replace("sys.platform", "win32")
        self.replace("ctypes.WINFUNCTYPE", ctypes.CFUNCTYPE)
        self.replace("ctypes.WinError", lambda code: OSError(code, "refused"))
        self.status, self.answer, self.released = 1, 0, 0
        pointer, number = ctypes.c_void_p, ctypes.c_int
        self.device = self.made(
            {
                2: ctypes.CFUNCTYPE(ctypes.c_ulong, pointer)(self.release),
                8: ctypes.CFUNCTYPE(ctypes.c_long, pointer, ctypes.POINTER(number))(self.tell),
            }
        )
        types = pointer, number, ctypes.POINTER(pointer)
        self.devices = self.made(
            {
                2: ctypes.CFUNCTYPE(ctypes.c_ulong, pointer)(self.release),
                8: ctypes.CFUNCTYPE(ctypes.c_long, *types)(self.find),
            }
        )
        self.windows = self.replace("ctypes.oledll", mock.MagicMock()).combase
        self.windows.RoGetActivationFactory.side_effect = self.open

    def made(self, functions):
        table = (ctypes.c_void_p * 9)()
        for place, function in functions.items():
            table[place] = ctypes.cast(function, ctypes.c_void_p)
        thing = ctypes.pointer(ctypes.c_void_p(ctypes.addressof(table)))
        thing.kept = functions, table
        return thing

    def open(self, _name, kind, found):
        self.assertEqual(kind[:4], bytes.fromhex("d3d34b57"))
        found._obj.value = ctypes.addressof(self.devices.contents)

    def find(self, _devices, kind, found):
        self.kind = kind
        found[0] = ctypes.addressof(self.device.contents)
        return self.answer

    def tell(self, _device, status):
        status[0] = self.status
        return 0

    def release(self, _thing):
        self.released += 1
        return 0

    def test_says_what_the_privacy_settings_say(self):
        for kind, number in (("microphone", 1), ("camera", 4)):
            for self.status, told in enumerate(("granted", "granted", "denied", "restricted")):
                self.assertEqual(device_access.access(kind), told)
                self.assertEqual(device_access.ask_person(kind), told == "granted")
                self.assertEqual(self.kind, number)
        self.assertEqual(self.released, 32)
        self.assertEqual(device_access.access("screen"), "granted")

    def test_fails_where_windows_does_not_say(self):
        self.answer = -2147467259
        self.assertRaises(OSError, device_access.access, "camera")


class OnMacOS(Played):
    """The person says it while the program waits."""

    def setUp(self):
        self.replace("sys.platform", "darwin")
        from computer.darwin import device_access as system

        self.sent, self.status = [], 0
        self.replace("computer.darwin.device_access.class_named", lambda name: name)
        self.replace("computer.darwin.device_access.text", lambda words: words)
        self.replace("computer.darwin.device_access.send", self.send)
        self.replace("computer.darwin.device_access.nothing_to_do", lambda: ctypes.c_int())
        self.frameworks = self.replace(
            "computer.darwin.device_access.framework", mock.MagicMock()
        )()
        timer = self.replace("computer.darwin.device_access.QtCore.QTimer", mock.MagicMock())
        timer.singleShot.side_effect = lambda _, look: setattr(self, "look", look)

    def send(self, receiver, message, *values, answer=ctypes.c_void_p):
        self.assertEqual(receiver, b"AVCaptureDevice")
        self.sent.append((message, values[0]))
        return self.status if answer is ctypes.c_long else None

    def outcome(self, later):
        self.assertIsInstance(later, Later)
        return later._outcome

    def test_waits_for_the_person_once(self):
        asked = device_access.ask_person("camera")
        self.assertIn((b"requestAccessForMediaType:completionHandler:", "vide"), self.sent)
        self.look()
        self.assertIsNone(self.outcome(asked))
        self.status = 3
        self.look()
        self.assertEqual(self.outcome(asked), {"value": True})

        self.sent.clear()
        self.status = 2
        self.assertEqual(self.outcome(device_access.ask_person("microphone")), {"value": False})
        self.assertEqual(
            {message for message, _ in self.sent}, {b"authorizationStatusForMediaType:"}
        )

    def test_asks_about_the_screen_by_another_way(self):
        self.frameworks.CGPreflightScreenCaptureAccess.return_value = False
        self.frameworks.CGRequestScreenCaptureAccess.return_value = True
        self.assertEqual(device_access.access("screen"), "denied")
        self.assertTrue(device_access.ask_person("screen"))


class Elsewhere(Played):
    def test_leaves_it_to_the_program(self):
        self.assertRaises(Refusal, device_access.access, "camera")


unittest.main()
