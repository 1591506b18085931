"""A desktop whose person has a screen reader on. It says the names of all that programs show, once each."""

import os
import threading
import time

from jeepney import DBusAddress, HeaderFields, MessageType, message_bus
from jeepney import new_error, new_method_call, new_method_return
from jeepney.io.blocking import open_dbus_connection

ROOT = "/org/a11y/atspi/accessible/root"
THING = "org.a11y.atspi.Accessible"


def say(*words):
    print(*words, flush=True)


class Reader:
    """Has a connection of its own, for a program asks too before it answers."""

    def __init__(self, program):
        self.program = program
        self.connection = open_dbus_connection()
        self.said = set()

    def ask(self, path, method, *words, interface=THING):
        address = DBusAddress(path, self.program, interface)
        return self.connection.send_and_get_reply(new_method_call(address, method, *words)).body

    def read(self, path=ROOT):
        wanted = "ss", (THING, "Name")
        [(_, name)] = self.ask(path, "Get", *wanted, interface="org.freedesktop.DBus.Properties")
        if name not in self.said:
            self.said.add(name)
            say(name)
        [children] = self.ask(path, "GetChildren")
        for _, child in children:
            self.read(child)

    def read_on(self):
        while True:
            try:
                self.read()
            except ValueError:
                pass  # Gone since it was named.
            time.sleep(0.2)


def embed(call):
    program = call.header.fields[HeaderFields.sender]
    threading.Thread(target=Reader(program).read_on, daemon=True).start()
    return "(so)", ((bus.unique_name, ROOT),)


ANSWERS = {
    "Get": lambda _: ("v", (("b", True),)),
    "GetAddress": lambda _: ("s", (os.environ["DBUS_SESSION_BUS_ADDRESS"],)),
    "Embed": embed,
}

bus = open_dbus_connection()
for service in ("org.a11y.Bus", "org.a11y.atspi.Registry"):
    bus.send_and_get_reply(message_bus.RequestName(service))
say("ready")
while True:
    message = bus.receive()
    if message.header.message_type == MessageType.method_call:
        answer = ANSWERS.get(message.header.fields[HeaderFields.member])
        unknown = "org.freedesktop.DBus.Error.UnknownMethod"
        bus.send(new_method_return(message, *answer(message)) if answer else new_error(message, unknown))
