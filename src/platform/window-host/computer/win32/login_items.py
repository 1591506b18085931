"""The commands that Windows runs at a sign-in."""

RUN = "Software\\Microsoft\\Windows\\CurrentVersion\\Run"
# Where the system's own list of such programs keeps what the person switched off there.
APPROVED = "Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\StartupApproved\\Run"


class LoginItem:
    """Each stands under a name in the registry."""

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
        lines = [line.lower() for name, line in self.own().items() if not (marks.get(name) or b"\2")[0] & 1]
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
