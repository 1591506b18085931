"""What macOS starts at a sign-in."""

import ctypes
import pathlib
import plistlib
import xml.parsers.expat

from computer.darwin.cocoa import class_named, framework, send, text


class LoginItem:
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
