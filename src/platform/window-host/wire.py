"""The lines between the host and the main side, and what an operation needs to speak over them."""

import collections
import json
import os
import queue
import signal
import threading
import time
import traceback

from own_input import take_input
from qt import QtCore, Signal

# What the engine has at most to write its sessions to the disk, and each sheet that is still printed.
ENDING_SECONDS = 3
# A line without an order.
NOTHING = "{}"


class Refusal(Exception):
    """An operation that ends with a code: gone, unsupported or failed."""

    def __init__(self, code, text=""):
        super().__init__(text or code)
        self.code = code


class Numbered(dict):
    """Things by the numbers that the main side gave them."""

    def __missing__(self, number):
        raise Refusal("gone", f"nothing has the number {number}")


class Later:
    """An answer that comes after its operation has returned, or fails when its limit has passed."""

    def __init__(self, seconds=None):
        self._number = None
        self._outcome = None
        if seconds:
            late = lambda: self.refuse("failed", "no answer in time")
            QtCore.QTimer.singleShot(seconds * 1000, late)

    def answer(self, value=None):
        self._end({"value": value})

    def refuse(self, code, text=""):
        self._end({"error": code, "text": text})

    def has_ended(self):
        return self._outcome is not None

    def belong_to(self, number):
        self._number = number
        self._send()

    def _end(self, outcome):
        if self._outcome is None:
            self._outcome = outcome
            self._send()

    def _send(self):
        if self._outcome is not None and self._number is not None:
            _put({"re": self._number, **self._outcome})


_operations = {}


def operation(name):
    """Makes a function the operation of that name; the members of `args` are its parameters."""

    def enter(function):
        _operations[name] = function
        return function

    return enter


def tell(event, **args):
    _put({"event": event, "args": args})


def open_wire():
    """Answers the start options, the first line of all; None when the main side has gone."""
    line = _wire.input.readline()
    if not line:
        return None
    start = json.loads(line)["start"]
    _wire.safe_answers = start["safeAnswers"]
    return start


def end_at_once():
    """A page that rests could not learn that it is alone, and would stay."""
    if hasattr(os, "killpg"):
        os.killpg(0, signal.SIGCONT)
    os._exit(0)


def last_longer():
    """As long as something is done meanwhile, this process outlives the main side."""
    _wire.is_busy = True


def begin_work(end):
    """`end` is called when the main side is gone."""
    _wire.ended.connect(end)
    threading.Thread(target=_wire.read, daemon=True).start()


def ask(question, **args):
    """
    Stands still until the main side has answered, or is gone; its operations wait meanwhile. Nothing
    bounds that time: a page never asks again for a part of it that was refused.
    """
    _wire.questions += 1
    number = _wire.questions
    _put({"ask": number, "question": question, "args": args})
    while not _wire.is_over:
        message = json.loads(_wire.lines.get())
        if message.get("answer") == number:
            return message["value"]
        _wire.waiting.append(message)
    return _wire.safe_answers[question]


def catch_up(is_enough):
    """After a question: does what the main side had ordered before it answered, until it is enough."""
    while _wire.waiting and not is_enough():
        _run(_wire.waiting.popleft())


class _Wire(QtCore.QObject):
    """Reads in a thread of its own: the host ends with its main side even while it hangs."""

    arrived = Signal()
    ended = Signal()

    def __init__(self):
        super().__init__()
        self.input = take_input()
        # Nothing else may write between the lines: what libraries print goes to the error output.
        self.output = os.dup(1)
        os.dup2(2, 1)
        self.lines = queue.SimpleQueue()
        self.waiting = collections.deque()
        self.questions = 0
        self.is_over = False
        self.is_busy = True
        self.safe_answers = {}
        self.arrived.connect(self.work, QtCore.Qt.ConnectionType.QueuedConnection)

    def read(self):
        for line in self.input:
            self.lines.put(line)
            self.arrived.emit()
        self.is_over = True
        self.lines.put(NOTHING)  # For a question that still waits.
        self.ended.emit()
        while self.is_busy:
            self.is_busy = False
            time.sleep(ENDING_SECONDS)
        end_at_once()

    def work(self):
        """Runs what has arrived, in order: first what came while a question was open."""
        while self.waiting or not self.lines.empty():
            _run(self.waiting.popleft() if self.waiting else json.loads(self.lines.get()))


_wire = _Wire()
# What the computer announces is told by a thread of its own.
_writing = threading.Lock()


def tell_fault(kind, error, trace):
    """Replaces Python's own hook, because PyQt6 would abort the process after an exception in a Qt callback."""
    tell("fault", text="".join(traceback.format_exception(kind, error, trace)))
    # Python keeps the last traceback, whose variables may refer to a Qt event. PyQt6 would then mistake each
    # later event at the same memory address for that one.
    traceback.clear_frames(trace)


def _run(message):
    if "op" not in message:
        return  # That is `NOTHING`.
    number = message.get("id")
    try:
        value = _operations[message["op"]](**message["args"])
        if isinstance(value, Later):
            value.belong_to(number)
        elif number is not None:
            _put({"re": number, "value": value})
    except Refusal as refusal:
        _fail(message, refusal.code, str(refusal))
    except Exception:
        _fail(message, "failed", traceback.format_exc())


def _fail(message, code, text):
    if "id" in message:
        _put({"re": message["id"], "error": code, "text": text})
    elif code != "gone":  # What ended by itself meanwhile needs no order any more.
        tell("fault", text=f"{message['op']}: {text}")


def _put(message):
    data = json.dumps(message).encode() + b"\n"
    try:
        with _writing:
            while data:
                data = data[os.write(_wire.output, data) :]
    except BrokenPipeError:
        pass  # The main side is gone, and the host about to end.
