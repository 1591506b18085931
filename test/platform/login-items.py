"""Opening the program at a sign-in, with a registry and a home as Windows and macOS keep them."""

import os
import pathlib
import plistlib
import sys
import tempfile
import types
import unittest
from unittest import mock

sys.path.insert(0, sys.argv.pop(1))
from computer import login_items
from computer.win32.login_items import APPROVED, RUN

HIDDEN = "--start-hidden"
PATHS = ["C:\\My programs\\node.exe", "C:\\My programs\\main.js"]
START = '"C:\\My programs\\node.exe" "C:\\My programs\\main.js"'
OFF = {"on": False, "onOtherwise": False, "needsApproval": False}
ON = {**OFF, "on": True}


class Registry(types.ModuleType):
    HKEY_CURRENT_USER, REG_SZ = "user", 1
    KEY_READ, KEY_WRITE = "read", "write"

    class Key:
        def __init__(self, values, access):
            self.contents, self.access = values, access

        def __enter__(self):
            return self

        def __exit__(self, *_):
            self.access = None

        def values(self, access):
            if self.access != access:
                raise PermissionError(5, "Access is denied")
            return self.contents

    def __init__(self, **keys):
        super().__init__("winreg")
        self.keys = {RUN: keys.get("run", {})}
        if "approved" in keys:
            self.keys[APPROVED] = keys["approved"]

    def OpenKey(self, _, path, reserved=0, access=KEY_READ):
        if path not in self.keys:
            raise FileNotFoundError(2, "The system cannot find the file specified")
        return self.Key(self.keys[path], access)

    def CreateKeyEx(self, _, path, reserved=0, access=KEY_WRITE):
        return self.Key(self.keys.setdefault(path, {}), access)

    def QueryInfoKey(self, key):
        return 0, len(key.values("read")), 0

    def EnumValue(self, key, index):
        name, value = list(key.values("read").items())[index]
        return name, value, self.REG_SZ

    def SetValueEx(self, key, name, _, kind, value):
        key.values("write")[name] = value

    def DeleteValue(self, key, name):
        if name not in key.values("write"):
            raise FileNotFoundError(2, "The system cannot find the file specified")
        del key.contents[name]


class OnWindows(unittest.TestCase):
    ITEM = {"name": "com.kelvora", "command": PATHS, "args": [HIDDEN]}

    def on(self, **keys):
        registry = Registry(**keys)
        for patch in (
            mock.patch("sys.platform", "win32"),
            mock.patch.dict(sys.modules, winreg=registry),
        ):
            patch.start()
            self.addCleanup(patch.stop)
        return registry.keys

    def test_opens_the_program_by_its_entry(self):
        others = {"Chat": '"C:\\My programs\\node.exe" "C:\\chat.js"', "Odd": None}
        keys = self.on(run=dict(others))
        self.assertEqual(login_items.read(self.ITEM), OFF)
        login_items.set_item(self.ITEM, True)
        self.assertEqual(login_items.read(self.ITEM), ON)
        self.assertEqual(keys[RUN], {**others, "com.kelvora": f"{START} {HIDDEN}"})
        login_items.set_item(self.ITEM, False)
        self.assertEqual(keys, {RUN: others})

    def test_replaces_an_entry_without_the_switch(self):
        keys = self.on(run={"Kelvora": START.upper()}, approved={"Kelvora": b"\2", "Chat": b"\3"})
        self.assertEqual(login_items.read(self.ITEM), {**OFF, "onOtherwise": True})
        login_items.set_item(self.ITEM, True)
        self.assertEqual(login_items.read(self.ITEM), ON)
        self.assertEqual(list(keys[RUN]), ["com.kelvora"])
        self.assertEqual(keys[APPROVED], {"Chat": b"\3"})

    def test_sees_what_the_person_switched_off(self):
        self.on(run={"com.kelvora": f"{START} {HIDDEN}"}, approved={"com.kelvora": b"\3\0\0\0"})
        self.assertEqual(login_items.read(self.ITEM), OFF)
        login_items.set_item(self.ITEM, True)
        self.assertEqual(login_items.read(self.ITEM), ON)


class OnMacOS(unittest.TestCase):
    ITEM = {"name": "com.kelvora", "command": ["/Apps/my node", "/Apps/main.js"], "args": [HIDDEN]}

    def setUp(self):
        from computer.darwin import login_items as system

        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        self.home = pathlib.Path(folder.name)
        self.status = 1
        answer = lambda _, message, *rest, **more: (
            self.status if message == b"statusForLegacyURL:" else message
        )
        for patch in (
            mock.patch("sys.platform", "darwin"),
            mock.patch.dict(os.environ, HOME=folder.name),
            mock.patch.object(system, "framework"),
            mock.patch.object(system, "class_named", lambda name: name),
            mock.patch.object(system, "text", lambda words: words),
            mock.patch.object(system, "send", answer),
        ):
            patch.start()
            self.addCleanup(patch.stop)

    def test_starts_hidden_there_too(self):
        self.assertEqual(login_items.read(self.ITEM), OFF)
        login_items.set_item(self.ITEM, True)
        self.assertEqual(login_items.read(self.ITEM), ON)
        [file] = self.home.glob("Library/LaunchAgents/*")
        agent = plistlib.loads(file.read_bytes())
        self.assertEqual(agent["ProgramArguments"], ["/Apps/my node", "/Apps/main.js", HIDDEN])
        self.assertEqual((agent["Label"], file.name), ("com.kelvora", "com.kelvora.plist"))
        self.status = 2
        self.assertEqual(login_items.read(self.ITEM), {**OFF, "needsApproval": True})
        file.write_text("torn")
        self.assertEqual(login_items.read(self.ITEM), OFF)
        login_items.set_item(self.ITEM, False)
        login_items.set_item(self.ITEM, False)
        self.assertFalse(file.exists())


unittest.main()
