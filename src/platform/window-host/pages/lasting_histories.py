"""What was typed in a page, as it may lie on a disk: the next run of the program takes it up again."""

import base64
import struct
import threading

from addresses import text_of
from pages import kept_histories
from pages.scripts import APART
from pages.written_apart import write_apart, write_here
from qt import QtCore

# How the engine writes a history: a head, then each step. That is six texts, the address first, with so
# many other bytes behind them; the last of the five says whether a form was sent there.
HEAD = struct.Struct(">iii")
FORMAT = 4
BEHIND_TEXTS = (0, 0, 5, 4, 13, 0)
# What a form in a frame has sent stands in the step too, behind one of these.
FORMS = [kind.encode("utf-16-le") for kind in ("application/x-www-form-urlencoded", "multipart/form-data")]


def end_of_text(written, begin):
    return begin + 4 + max(0, int.from_bytes(written[begin : begin + 4], "big", signed=True))


def last_step(written):
    """Alone; nothing where a form was sent: with that the engine writes down passwords too."""
    version, _, current = HEAD.unpack_from(written)
    if version != FORMAT:
        return b""
    end = HEAD.size
    for _ in range(current + 1):
        begin = end
        for others in BEHIND_TEXTS:
            end = end_of_text(written, end) + others
            if others == 5:
                was_sent = written[end - 1]
    step = written[begin:end]
    if was_sent or any(form in step for form in FORMS):
        return b""
    return HEAD.pack(version, 1, 0) + step


def tell(page, name, answer):
    """One in which nobody typed is better loaded anew: its history may bring it as old as it is kept."""

    def hear(has_typed):
        _, last, outcome, _ = kept_histories.histories.get(name, kept_histories.UNKNOWN)
        if not has_typed or not kept_histories.can_be_written(page):
            # Until it is there, its fields may still be empty.
            answer("" if has_typed is False and page.loading is None else None)
            return
        if last is None or not page.is_as_it_came_back(last):
            [outcome] = write_apart([page.history()])
        threading.Thread(target=lambda: read(outcome()), daemon=True).start()

    def read(written):
        step = written and base64.b64encode(last_step(written.data())).decode()
        answer(step and f"{step} {page.caret}")

    if page.pulse.is_silent():
        answer(None)
    else:
        page.runJavaScript(kept_histories.HAS_TYPED, APART, hear)


def take_up(page, name, typed):
    """Unless this run itself has kept the page."""
    step, _, caret = typed.partition(" ")
    written = base64.b64decode(step)
    # The new page's own is empty yet. With one that it cannot read it would never load anything.
    version, *_ = HEAD.unpack(write_here(page.history())().data())
    if HEAD.unpack_from(written)[0] != version:
        return
    address = written[HEAD.size + 4 : end_of_text(written, HEAD.size)]
    outcome = lambda: QtCore.QByteArray(written)
    kept = (page.session, text_of(QtCore.QUrl.fromEncoded(address)), outcome, caret)
    kept_histories.histories.setdefault(name, kept)
