"""
The way of a page that has closed, with what was typed into its fields but for passwords. It may come
back: after a lock, or since it was closed by mistake.
"""

from addresses import text_of
from pages.scripts import APART, run_in_every_document
from pages.written_apart import write_apart
from qt import QtCore, Signal, is_deleted

MOST_KEPT = 50

# The engine takes up all fields a second after one has changed, but not for a box that is ticked. A field
# that stands nowhere counts too, and the page cannot see it.
TAKE_UP_BOXES = """addEventListener('click', () => {
  document.createElement('input').value = 'changed';
}, { capture: true })"""

# It leaves out passwords, but not one that the page shows in the clear, masks by itself, or shows in
# another field once the person has asked for that.
LEAVE_PASSWORDS = """{
  const leave = field => { field.autocomplete = 'off'; };
  new MutationObserver(changes => {
    for (const { target, oldValue } of changes)
      if (oldValue?.toLowerCase() === 'password') leave(target);
  }).observe(document, { subtree: true, attributeFilter: ['type'], attributeOldValue: true });
  addEventListener('input', ({ target }) => {
    const isMasked = getComputedStyle(target).webkitTextSecurity !== 'none';
    if (isMasked || target.matches('[autocomplete*="password" i]')) leave(target);
  }, { capture: true });
  addEventListener('click', () => {
    const hidden = [...document.querySelectorAll('[type="password" i]')].map(field => field.value);
    setTimeout(() => {
      for (const field of document.querySelectorAll('input'))
        if (field.value && hidden.includes(field.value)) leave(field);
    });
  }, { capture: true });
}"""

# It does so at once where the page goes a step. This one leads nowhere, and the page ends before it could
# make anything of it. Where the caret stands the engine does not keep.
NOTE_FIELDS = """{
  history.replaceState(history.state, '');
  const { activeElement: field } = document;
  const at = [...document.querySelectorAll('input, textarea')].indexOf(field);
  at < 0 ? '' : JSON.stringify([at, field.selectionStart, field.selectionEnd]);
}"""
PUT_CARET = """{
  const [at, ...place] = %s;
  const field = document.querySelectorAll('input, textarea')[at];
  field?.focus({ preventScroll: true });
  if (place[0] !== null) field?.setSelectionRange(...place);
}"""

FIND_TYPED = """{
  const isFilled = field => field.matches('select, :read-write')
    ? field.value !== (field.defaultValue ?? field.cloneNode(true).value)
    : field.checked !== field.defaultChecked && (field.checked || field.type !== 'radio');
  const filled = [...document.querySelectorAll('input, textarea, select')].filter(isFilled);
  %s
  filled.length > 0;
}"""
HAS_TYPED = FIND_TYPED % ""

# The engine fills the fields without a word to the page, which would take them for untouched. No
# `change`: some pages send their form at that.
TELL_TYPED = FIND_TYPED % """
  for (const field of filled) field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  if (filled.length > 0) hearWish();"""

# By the names that the main side gave them, the oldest first.
histories = {}
UNKNOWN = (None, None, None, None)


def prepare(page):
    for script in (TAKE_UP_BOXES, LEAVE_PASSWORDS):
        run_in_every_document(page, script, APART, frames=True)


def note_fields(page):
    """By such a step the engine forgets what a form has sent, and would ask for the page without it."""
    if not page.answers_form():
        page.runJavaScript(NOTE_FIELDS, APART, lambda caret: setattr(page, "caret", caret))


class PagesClosing(QtCore.QObject):
    """Pages that close in one step, as at a lock, are written down together, just before they go."""

    begun = Signal()

    def __init__(self):
        super().__init__()
        self.pages = {}
        self.begun.connect(self.write, QtCore.Qt.ConnectionType.QueuedConnection)

    def add(self, page, name):
        if not self.pages:
            self.begun.emit()
        self.pages[name] = page

    def write(self):
        pages, self.pages = self.pages, {}
        pages = {name: page for name, page in pages.items() if not is_deleted(page)}
        if not pages:
            return
        written = write_apart([page.history() for page in pages.values()])
        for (name, page), outcome in zip(pages.items(), written):
            histories.pop(name, None)
            histories[name] = (page.session, text_of(page.url()), outcome, page.caret)
        while len(histories) > MOST_KEPT:
            del histories[next(iter(histories))]


closing = PagesClosing()


def keep(page, name):
    """It is destroyed within this step."""
    _, last, *_ = histories.get(name, UNKNOWN)
    if last is not None and page.is_as_it_came_back(last):
        return
    histories.pop(name, None)
    if can_be_written(page):
        closing.add(page, name)


def can_be_written(page):
    """The engine ends where it writes the history of one that has fallen, or is just being printed."""
    if page.process.is_gone or page.printing.is_beginning or page.history().count() == 0:
        return False
    # The engine takes half a second to write a million letters of an address.
    return not page.has_long_way


def resume(page, name, address):
    """False: nothing is known of it that leads there. A page that has loaded nothing yet takes it."""
    closing.write()
    session, last, outcome, caret = histories.get(name, UNKNOWN)
    written = outcome() if session is page.session and last == address else None
    if written is None:
        return False
    page.own_move, page.comes_back, page.came_back = QtCore.QUrl(address), True, True
    page.caret = caret
    QtCore.QDataStream(written) >> page.history()
    return True


def revive(page, address):
    """One from outside whose process went, with what was typed in it. False: it only loads anew."""
    if not page.process.is_gone or not page.is_from_outside:
        return False
    if page.history().currentItem().url() != address:
        return False
    page.own_move, page.comes_back, page.came_back = address, True, False
    page.process.renew()
    page.show_if_seen()
    return True


def tell_typed(page):
    page.runJavaScript(TELL_TYPED, APART, page.leaving.hear_typed)
    caret, page.caret = page.caret, ""
    if caret and page.view.gestures.has_none():
        page.runJavaScript(PUT_CARET % caret, APART)


def forget(session):
    closing.write()
    for name, (owner, *_) in list(histories.items()):
        if owner is session:
            del histories[name]
