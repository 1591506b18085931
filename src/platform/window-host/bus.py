"""The desktop's message bus, by which Linux programs reach notifications, power and the like."""

from qt import QtCore, QtDBus
from wire import Refusal

REPLY_MS = 2000


def session():
    return QtDBus.QDBusConnection.sessionBus()


def system():
    return QtDBus.QDBusConnection.systemBus()


def typed(value, kind):
    """A number of a kind that Python does not tell apart, such as `UInt`."""
    return QtDBus.QDBusArgument(value, getattr(QtCore.QMetaType.Type, kind).value)


def call(connection, service, path, interface, method, *arguments):
    """Answers the list of what came back; refuses when nobody offers that service."""
    message = QtDBus.QDBusMessage.createMethodCall(service, path, interface, method)
    message.setArguments(list(arguments))
    reply = connection.call(message, QtDBus.QDBus.CallMode.Block, REPLY_MS)
    if reply.type() != QtDBus.QDBusMessage.MessageType.ReplyMessage:
        raise Refusal("unsupported", reply.errorMessage())
    return reply.arguments()


def listen(connection, path, interface, signal, slot):
    connection.connect("", path, interface, signal, slot)


def is_offered(connection, service):
    """Without starting it."""
    if not connection.isConnected():
        return False
    names = connection.interface()
    activatable = names.call("ListActivatableNames").arguments()
    return names.isServiceRegistered(service).value() or service in activatable[0]
