"""
The way of a page that has closed, with what was typed into its fields but for passwords. It may come
back: after a lock, or since it was closed by mistake.
"""

from addresses import text_of
from pages.scripts import APART
from qt import QtCore

MOST_KEPT = 50
MOST_BYTES = 1_000_000

# The engine fills the fields without a word to the page, which would take them for untouched. No
# `change`: some pages send their form at that.
TELL_TYPED = """{
  const fields = [...document.querySelectorAll('input:read-write, textarea:read-write')];
  const typed = fields.filter(field => field.value !== field.defaultValue);
  for (const field of typed) field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  if (typed.length > 0) hearWish();
  typed.length > 0;
}"""

# By the names that the main side gave them, the oldest first.
histories = {}


def keep(page, name):
    history = page.history()
    # The engine ends where it writes the history of one that has fallen, or is just being printed.
    if page.is_empty or page.printing.held is not None or history.count() == 0:
        return
    # Taken up, it would show an error in place of asking anew.
    if page.answers_form:
        return
    # The engine takes half a second to write a million letters of an address, and a lock waits for it.
    if page.has_long_way:
        return
    written = QtCore.QByteArray()
    QtCore.QDataStream(written, QtCore.QIODevice.OpenModeFlag.WriteOnly) << history
    if written.size() > MOST_BYTES:
        return
    histories.pop(name, None)
    histories[name] = (page.session, text_of(page.url()), written)
    if len(histories) > MOST_KEPT:
        del histories[next(iter(histories))]


def resume(page, name, address):
    """False: nothing is known of it that leads there. A page that has loaded nothing yet takes it."""
    session, last, written = histories.pop(name, (None, None, None))
    if session is not page.session or last != address:
        return False
    page.own_move = QtCore.QUrl(address)
    once = QtCore.Qt.ConnectionType.SingleShotConnection
    hear = page.leaving.hear_typed
    page.loadFinished.connect(lambda _: page.runJavaScript(TELL_TYPED, APART, hear), once)
    QtCore.QDataStream(written) >> page.history()
    return True


def forget(session):
    for name, (owner, _, _) in list(histories.items()):
        if owner is session:
            del histories[name]
