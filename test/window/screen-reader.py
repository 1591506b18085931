"""
A desktop whose person has a screen reader on. It says the name of whatever gets the focus, and before
`caret` that of a text in which the caret moves; and first where the program is on the bus.
"""

import collections
import os
import threading

from jeepney import DBusAddress, HeaderFields, MatchRule, MessageType, message_bus
from jeepney import new_error, new_method_call, new_method_return
from jeepney.io.blocking import open_dbus_connection

ROOT = "/org/a11y/atspi/accessible/root"
EVENTS = "org.a11y.atspi.Event.Object"


def say(*words):
    print(*words, flush=True)


def read(program):
    """With a connection of its own, for a program asks too before it answers."""
    connection = open_dbus_connection()
    heard = collections.deque()
    events = MatchRule(type="signal", interface=EVENTS)
    connection.filter(events, queue=heard)
    connection.send_and_get_reply(message_bus.AddMatch(events))
    while True:
        if not heard:
            connection.recv_messages()
            continue
        event = heard.popleft()
        fields = event.header.fields
        kind = fields[HeaderFields.member], *event.body[:2]
        if kind[0] != "TextCaretMoved" and kind != ("StateChanged", "focused", 1):
            continue
        thing = DBusAddress(fields[HeaderFields.path], program, "org.freedesktop.DBus.Properties")
        asked = new_method_call(thing, "Get", "ss", ("org.a11y.atspi.Accessible", "Name"))
        reply = connection.send_and_get_reply(asked)
        if reply.header.message_type != MessageType.error:
            [(_, name)] = reply.body
            say(*(["caret"] if kind[0] == "TextCaretMoved" else []), name)


def embed(call):
    program = call.header.fields[HeaderFields.sender]
    say("program", program)
    threading.Thread(target=read, args=(program,), daemon=True).start()
    return "(so)", ((bus.unique_name, ROOT),)


# All that happens to anything.
WANTED = [("", "Object:")]
ANSWERS = {
    "Get": lambda _: ("v", (("b", True),)),
    "GetAddress": lambda _: ("s", (os.environ["DBUS_SESSION_BUS_ADDRESS"],)),
    "GetRegisteredEvents": lambda _: ("a(ss)", (WANTED,)),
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
        if answer is None:
            bus.send(new_error(message, "org.freedesktop.DBus.Error.UnknownMethod"))
        else:
            bus.send(new_method_return(message, *answer(message)))
