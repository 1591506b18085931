"""
What a desktop offers on its buses: notices, which the person answers at once and then closes unless
they are to stay, a program for files, a panel for icons, and what keeps the computer awake. Whatever
else it is called for it announces, as a signal of that name.
"""

import os
import signal
import threading

from jeepney import DBusAddress, HeaderFields, MessageType, message_bus
from jeepney import new_method_return, new_signal
from jeepney.io.blocking import open_dbus_connection

NUMBER = 7
# At a notice with this title all of it stands still, until somebody lets it go on.
STOPPING = "Stop"
PANEL = """<node><interface name="org.kde.StatusNotifierWatcher">
<property name="IsStatusNotifierHostRegistered" type="b" access="read"/>
</interface></node>"""

bus = open_dbus_connection(enable_fds=True)


def say(*words):
    print(*words, flush=True)


def announce(call, signal, signature, *values):
    fields = call.header.fields
    source = DBusAddress(fields[HeaderFields.path], interface=fields[HeaderFields.interface])
    bus.send(new_signal(source, signal, signature, values))


def answer(call, signature=None, *values):
    bus.send(new_method_return(call, signature, values))


def notify(call):
    _, _, _, title, _, actions, hints, stays_ms = call.body
    if title == STOPPING:
        say("stopped")
        os.kill(os.getpid(), signal.SIGSTOP)
    answer(call, "u", NUMBER)
    if stays_ms == 0:
        return say("notice stays")
    for action in actions[::2]:
        if action == "inline-reply":
            _, placeholder = hints["x-kde-reply-placeholder-text"]
            announce(call, "NotificationReplied", "us", NUMBER, f"{title}, {placeholder}")
        else:
            announce(call, "ActionInvoked", "us", NUMBER, action)
    announce(call, "NotificationClosed", "uu", NUMBER, 1)


def close_notice(call):
    answer(call)
    say("notice closed")


def show(call):
    answer(call)
    say("shown", *call.body[0])


def hold(call):
    if len(call.body) == 2:
        answer(call, "u", NUMBER)
        say("display held")
        return
    what = "computer" if call.body[3] == "block" else "sleep"
    kept, given = os.pipe()
    answer(call, "h", given)
    os.close(given)
    say(what, "held")
    # Ends once nobody has the other end any more.
    threading.Thread(target=lambda: (os.read(kept, 1), say(what, "released"))).start()


def release(call):
    answer(call)
    if call.body == (NUMBER,):
        say("display released")


def take_icon(call):
    answer(call)
    say("icon taken")


def repeat(call):
    fields = call.header.fields
    announce(call, fields[HeaderFields.member], fields.get(HeaderFields.signature), *call.body)
    answer(call)


def list_sessions(call):
    answer(call, "a(susso)", [("2", os.getuid() + 1, "dana", "seat0", "/session/of/dana")])


METHODS = {
    "ListSessions": list_sessions,
    "GetCapabilities": lambda call: answer(call, "as", ["actions", "inline-reply"]),
    "Notify": notify,
    "CloseNotification": close_notice,
    "ShowItems": show,
    "Inhibit": hold,
    "UnInhibit": release,
    "Introspect": lambda call: answer(call, "s", PANEL),
    "Get": lambda call: answer(call, "v", ("b", True)),
    "RegisterStatusNotifierItem": take_icon,
}

for name in (
    "org.freedesktop.Notifications",
    "org.freedesktop.FileManager1",
    "org.freedesktop.ScreenSaver",
    "org.freedesktop.login1",
    "org.kde.StatusNotifierWatcher",
):
    bus.send_and_get_reply(message_bus.RequestName(name))
say("ready")
while True:
    message = bus.receive()
    if message.header.message_type == MessageType.method_call:
        METHODS.get(message.header.fields[HeaderFields.member], repeat)(message)
