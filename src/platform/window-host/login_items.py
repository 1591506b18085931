"""What the computer opens when the person signs in: asked of Windows and of macOS."""

import ctypes
import subprocess
import sys

import cocoa
from wire import Refusal, operation

RUN = "Software\\Microsoft\\Windows\\CurrentVersion\\Run"
# Where the system's own list of such programs keeps what the person switched off there.
APPROVED = "Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\StartupApproved\\Run"


class RunKey:
    """The commands that Windows runs at a sign-in, each under a name."""

    def __init__(self, item):
        import winreg

        self.registry = winreg
        self.name = item["name"]
        self.program = subprocess.list2cmdline([item["program"]])
        self.command = subprocess.list2cmdline([item["program"], *item["args"]])

    def open(self, key):
        return self.registry.CreateKeyEx(
            self.registry.HKEY_CURRENT_USER, key, access=self.registry.KEY_ALL_ACCESS
        )

    def values(self, key):
        with self.open(key) as opened:
            count = self.registry.QueryInfoKey(opened)[1]
            return dict(self.registry.EnumValue(opened, index)[:2] for index in range(count))

    def own(self):
        """Every entry that opens the program, also one that an older version named otherwise."""
        start = f"{self.program} "
        return {
            name: line for name, line in self.values(RUN).items() if f"{line} ".startswith(start)
        }

    def read(self):
        marks = self.values(APPROVED)
        lines = [line for name, line in self.own().items() if not marks.get(name, b"\2")[0] & 1]
        on = self.command in lines
        return {"on": on, "onOtherwise": not on and bool(lines), "needsApproval": False}

    def set(self, on):
        marks = self.values(APPROVED)
        for name in self.own():
            self.delete(RUN, name)
            if name in marks:
                self.delete(APPROVED, name)
        if on:
            with self.open(RUN) as key:
                self.registry.SetValueEx(key, self.name, 0, self.registry.REG_SZ, self.command)

    def delete(self, key, name):
        with self.open(key) as opened:
            self.registry.DeleteValue(opened, name)


class MainService:
    """The application itself as a service that macOS opens at a sign-in; it takes no arguments."""

    ENABLED, NEEDS_APPROVAL = 1, 2

    def __init__(self, _item):
        ctypes.CDLL("/System/Library/Frameworks/ServiceManagement.framework/ServiceManagement")
        kind = cocoa.objc().objc_getClass(b"SMAppService")
        if not kind:
            raise Refusal("unsupported")
        self.service = cocoa.send(kind, b"mainAppService")

    def read(self):
        status = cocoa.send(self.service, b"status", answer=ctypes.c_long)
        return {
            "on": status == self.ENABLED,
            "onOtherwise": False,
            "needsApproval": status == self.NEEDS_APPROVAL,
        }

    def set(self, on):
        name = b"registerAndReturnError:" if on else b"unregisterAndReturnError:"
        if not cocoa.send(self.service, name, answer=ctypes.c_bool):
            raise Refusal("failed")


KEEPERS = {"win32": RunKey, "darwin": MainService}


def keeper_of(item):
    if sys.platform not in KEEPERS:
        raise Refusal("unsupported")
    return KEEPERS[sys.platform](item)


@operation("login-item.read")
def read(item):
    return keeper_of(item).read()


@operation("login-item.set")
def set_item(item, on):
    keeper_of(item).set(on)
