"""What the computer opens when the person signs in: asked of Windows and of macOS."""

import ctypes
import pathlib
import plistlib
import sys
import xml.parsers.expat

from computer.darwin.cocoa import class_named, framework, send, text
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
        # No file's name holds a quotation mark.
        self.start = " ".join(f'"{path}"' for path in item["command"])
        self.line = " ".join([self.start, *item["args"]])

    def values(self, key):
        try:
            opened = self.registry.OpenKey(self.registry.HKEY_CURRENT_USER, key)
        except FileNotFoundError:
            return {}
        with opened:
            count = self.registry.QueryInfoKey(opened)[1]
            return dict(self.registry.EnumValue(opened, index)[:2] for index in range(count))

    def own(self):
        """Every entry that opens the program, also one that an older version named otherwise."""
        start = f"{self.start} ".lower()
        lines = self.values(RUN).items()
        return {name: line for name, line in lines if f"{line} ".lower().startswith(start)}

    def read(self):
        marks = self.values(APPROVED)
        lines = [
            line.lower()
            for name, line in self.own().items()
            if not (marks.get(name) or b"\2")[0] & 1
        ]
        on = self.line.lower() in lines
        return {"on": on, "onOtherwise": not on and bool(lines), "needsApproval": False}

    def set(self, on):
        old = self.own()
        if on:
            with self.writable(RUN) as key:
                self.registry.SetValueEx(key, self.name, 0, self.registry.REG_SZ, self.line)
        self.delete(RUN, old.keys() - ({self.name} if on else set()))
        self.delete(APPROVED, self.values(APPROVED).keys() & {self.name, *old})

    def delete(self, key, names):
        if names:
            with self.writable(key) as opened:
                for name in names:
                    self.registry.DeleteValue(opened, name)

    def writable(self, key):
        return self.registry.CreateKeyEx(self.registry.HKEY_CURRENT_USER, key)


class LaunchAgent:
    """
    A file that macOS reads at a sign-in. Unlike its login items it can say with which arguments the
    program starts, and needs no bundle.
    """

    NEEDS_APPROVAL = 2

    def __init__(self, item):
        self.name = item["name"]
        self.arguments = [*item["command"], *item["args"]]
        self.file = pathlib.Path.home() / "Library/LaunchAgents" / f"{self.name}.plist"

    def read(self):
        is_there = self.kept_arguments() == self.arguments
        needs_approval = is_there and self.is_switched_off()
        return {
            "on": is_there and not needs_approval,
            "onOtherwise": False,
            "needsApproval": needs_approval,
        }

    def kept_arguments(self):
        try:
            return plistlib.loads(self.file.read_bytes()).get("ProgramArguments")
        except (FileNotFoundError, plistlib.InvalidFileException, xml.parsers.expat.ExpatError):
            return None

    def is_switched_off(self):
        """In the system's own list, which macOS has since its version 13."""
        framework("ServiceManagement")
        service = class_named(b"SMAppService")
        if not service:
            return False
        place = send(class_named(b"NSURL"), b"fileURLWithPath:", text(str(self.file)))
        status = send(service, b"statusForLegacyURL:", place, answer=ctypes.c_long)
        return status == self.NEEDS_APPROVAL

    def set(self, on):
        if not on:
            self.file.unlink(missing_ok=True)
            return
        self.file.parent.mkdir(parents=True, exist_ok=True)
        agent = {
            "Label": self.name,
            "ProgramArguments": self.arguments,
            "RunAtLoad": True,
            "ProcessType": "Interactive",
            # What the program started lives on when it ends, as its own next run does.
            "AbandonProcessGroup": True,
        }
        self.file.write_bytes(plistlib.dumps(agent))
        # Others must not be able to write it, or macOS passes it by.
        self.file.chmod(0o644)


KEEPERS = {"win32": RunKey, "darwin": LaunchAgent}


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
