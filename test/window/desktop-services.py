"""
What a desktop offers on its bus: notices, which the person answers at once and then closes, and a
program for files, which says what it was to show.
"""

import sys

try:
    from PySide6.QtCore import ClassInfo, QCoreApplication, QMetaType, QObject, QTimer, Slot
    from PySide6.QtDBus import QDBusArgument, QDBusConnection, QDBusMessage
except ImportError:
    from PyQt6.QtCore import QCoreApplication, QMetaType, QObject, QTimer
    from PyQt6.QtCore import pyqtClassInfo, pyqtSlot as Slot
    from PyQt6.QtDBus import QDBusArgument, QDBusConnection, QDBusMessage

    def ClassInfo(facts):
        return lambda kind: pyqtClassInfo(*facts.popitem())(kind)


SERVICE, PATH = "org.freedesktop.Notifications", "/org/freedesktop/Notifications"
FILES, FILES_PATH = "org.freedesktop.FileManager1", "/org/freedesktop/FileManager1"
NUMBER = 7


def uint(number):
    return QDBusArgument(number, QMetaType.Type.UInt.value)


@ClassInfo({"D-Bus Interface": SERVICE})
class Notifications(QObject):
    @Slot(result="QStringList")
    def GetCapabilities(self):
        return ["actions", "inline-reply"]

    @Slot(str, "uint", str, str, str, "QStringList", "QVariantMap", int, result="uint")
    def Notify(self, _program, _replaced, _icon, title, _body, actions, hints, _timeout):
        def answer():
            for action in actions[::2]:
                if action == "inline-reply":
                    placeholder = hints["x-kde-reply-placeholder-text"]
                    self.announce("NotificationReplied", f"{title}, {placeholder}")
                else:
                    self.announce("ActionInvoked", action)
            self.announce("NotificationClosed", uint(1))

        QTimer.singleShot(0, answer)
        return NUMBER

    def announce(self, signal, value):
        message = QDBusMessage.createSignal(PATH, SERVICE, signal)
        message.setArguments([uint(NUMBER), value])
        bus.send(message)


@ClassInfo({"D-Bus Interface": FILES})
class Files(QObject):
    @Slot("QStringList", str)
    def ShowItems(self, addresses, _start):
        print(*addresses, flush=True)


application = QCoreApplication(sys.argv)
bus = QDBusConnection.sessionBus()
notifications, files = Notifications(), Files()
bus.registerObject(PATH, notifications, QDBusConnection.RegisterOption.ExportAllSlots)
bus.registerObject(FILES_PATH, files, QDBusConnection.RegisterOption.ExportAllSlots)
for name in (SERVICE, FILES):
    bus.registerService(name)
print("ready", flush=True)
application.exec()
