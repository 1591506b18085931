"""The message buses by which Linux programs reach notifications, power and the like."""

import collections
import contextlib

from jeepney import DBusAddress, HeaderFields, MatchRule, MessageType, message_bus, new_method_call
from jeepney.io.blocking import open_dbus_connection
from qt import QtCore
from wire import Refusal

REPLY_SECONDS = 2
RETRY_MS = 1000


def service(name, interface=None, path=None):
    """Most offer what they do under their own name."""
    return DBusAddress(path or f"/{name.replace('.', '/')}", name, interface or name)


class Bus:
    """One of the two, for the thread that makes this. One that ends is left for the next."""

    def __init__(self, name):
        self.name = name
        self.connection = None
        self.listeners = []
        self.owners = {}
        self.begun = {}
        self.arrived = collections.deque()
        self.notifier = QtCore.QSocketNotifier(QtCore.QSocketNotifier.Type.Read)
        self.notifier.activated.connect(self._receive)
        self.retry = QtCore.QTimer(singleShot=True, interval=RETRY_MS)
        self.retry.timeout.connect(self._listen)

    def call(self, address, method, signature=None, *values):
        """
        Answers the values that came back; refuses when nobody offers that service. It stands still
        meanwhile, so it is not for the thread of the windows.
        """
        return self._ask(new_method_call(address, method, signature, values))

    def begin(self, address, method, signature=None, *values, ended=lambda reply: None):
        """However long the service takes: `ended` hears the values that came back, or None."""
        try:
            with self._talk() as connection:
                serial = next(connection.outgoing_serial)
                connection.send(new_method_call(address, method, signature, values), serial=serial)
                self.begun[serial] = ended
        except Refusal:
            ended(None)

    def offers(self, address):
        """Without starting it."""
        try:
            [is_there] = self._ask(message_bus.NameHasOwner(address.bus_name))
            [startable] = self._ask(message_bus.ListActivatableNames())
        except Refusal:
            return False
        return is_there or address.bus_name in startable

    def listen(self, address, is_meant=lambda path: True, gone=lambda: None, **slots):
        """
        Each slot has the name of its signal. Anybody can send some that look the same: only those of
        the service itself are heard, and of them those from a path that is meant. `gone` hears when
        the service ends, after which another may take its place.
        """
        self.listeners.append((address, is_meant, gone, slots))
        self._listen(address)

    def close(self):
        self.retry.stop()
        self.notifier.setEnabled(False)
        if self.connection is not None:
            self.connection.close()
            self.connection = None

    def _listen(self, *addresses):
        with contextlib.suppress(Refusal):
            if self.connection is None:
                self._connect()
            else:
                self._subscribe(*addresses)

    def _connect(self):
        try:
            # With files, it reads no further than to the end of a message: the notifier tells of the next.
            self.connection = open_dbus_connection(self.name, enable_fds=True)
            # A bus that stands still takes nothing either.
            self.connection.sock.settimeout(REPLY_SECONDS)
            self.connection.filter(MatchRule(), queue=self.arrived)
            self.notifier.setSocket(self.connection.sock.fileno())
            self.notifier.setEnabled(True)
            self._subscribe(*(address for address, *_ in self.listeners))
        except (Refusal, OSError, LookupError, RuntimeError, ValueError) as error:
            self._lose()
            raise Refusal("unsupported", f"no bus: {error}") from None

    def _lose(self):
        self.close()
        if self.listeners:
            self.retry.start()
        for name in list(self.owners):
            self._change_owner(name, None)
        begun, self.begun = self.begun, {}
        for ended in begun.values():
            ended(None)

    def _subscribe(self, *addresses):
        for address in addresses:
            name, daemon = address.bus_name, message_bus.bus_name
            changes = MatchRule(type="signal", sender=daemon, member="NameOwnerChanged")
            changes.add_arg_condition(0, name)
            signals = MatchRule(type="signal", sender=name, interface=address.interface)
            for rule in (changes, signals):
                self._ask(message_bus.AddMatch(rule))
            self.owners[name] = None
            with contextlib.suppress(Refusal):  # Nobody has the name yet.
                [self.owners[name]] = self._ask(message_bus.GetNameOwner(name))

    @contextlib.contextmanager
    def _talk(self):
        if self.connection is None:
            self._connect()
        try:
            yield self.connection
        except TimeoutError:
            raise Refusal("unsupported", "no answer in time") from None
        except (OSError, ValueError) as error:
            self._lose()
            raise Refusal("unsupported", str(error)) from None
        finally:
            if self.arrived:  # Before the answer: the notifier has nothing more to tell.
                QtCore.QTimer.singleShot(0, self._deliver)

    def _ask(self, message):
        with self._talk() as connection:
            reply = connection.send_and_get_reply(message, timeout=REPLY_SECONDS)
        if reply.header.message_type == MessageType.error:
            raise Refusal("unsupported", " ".join(map(str, reply.body)))
        return reply.body

    def _receive(self):
        try:
            self.connection.recv_messages(timeout=0)
        except TimeoutError:
            pass  # Not whole yet.
        except (OSError, ValueError):
            self._lose()
        self._deliver()

    def _deliver(self):
        while self.arrived:
            message = self.arrived.popleft()
            if message.header.message_type == MessageType.signal:
                self._pass_on(message)
            else:
                ended = self.begun.pop(message.header.fields.get(HeaderFields.reply_serial), None)
                if ended is not None:
                    is_done = message.header.message_type == MessageType.method_return
                    ended(message.body if is_done else None)

    def _pass_on(self, signal):
        fields = signal.header.fields
        sender, name = fields[HeaderFields.sender], fields[HeaderFields.member]
        if sender == message_bus.bus_name and name == "NameOwnerChanged":
            service, _, owner = signal.body
            self._change_owner(service, owner)
        for address, is_meant, _, slots in self.listeners:
            is_own = sender == self.owners.get(address.bus_name)
            is_known = fields[HeaderFields.interface] == address.interface and name in slots
            if is_own and is_known and is_meant(fields[HeaderFields.path]):
                slots[name](*signal.body)

    def _change_owner(self, name, owner):
        before, self.owners[name] = self.owners.get(name), owner
        for address, _, gone, _ in self.listeners:
            if before and before != owner and address.bus_name == name:
                gone()


session = Bus("SESSION")
system = Bus("SYSTEM")
