"""What the engine leaves undone for the fields of a page."""

import surroundings
from pages.scripts import APART, run_in_every_document

# It writes the words of an empty field for a date from left to right, letter by letter. Nobody can read
# Arabic so.
KEEP_WORDS = """if (navigator.language.startsWith('ar')) {
  const style = new CSSStyleSheet();
  for (const part of ['day', 'month', 'year'])
    style.insertRule(`::-webkit-datetime-edit-${part}-field { unicode-bidi: isolate !important }`);
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, style];
}"""

# Whoever clicks a field for files twice means one choice. The engine would ask for another after it, and
# what that is answered takes the place of the first.
ASK_ONCE = """{
  let last = {};
  addEventListener('click', event => {
    const [field] = event.composedPath();
    if (field.type !== 'file') return;
    if (field === last.field && event.timeStamp - last.at < 1000) event.preventDefault();
    else last = { field, at: event.timeStamp };
  }, true);
  // Their dialog has gone: whoever clicks at once again wants another.
  addEventListener('focus', ({ target }) => {
    if (target === window) last = {};
  });
}"""

# It tells where the caret stands before it tells of the field, at which screen readers say nothing. A field
# whose role changes is new to them.
BE_NEW = """addEventListener('focus', ({ target }) => {
  if (!(target instanceof Element) || !target.matches('input, textarea')) return;
  const role = target.getAttribute('role');
  target.setAttribute('role', role === 'none' ? 'group' : 'none');
  if (role === null) target.removeAttribute('role');
  else target.setAttribute('role', role);
}, { capture: true })"""


def prepare(page):
    scripts = [KEEP_WORDS, ASK_ONCE, *([BE_NEW] if surroundings.has_readers else [])]
    for script in scripts:
        run_in_every_document(page, script, APART, frames=True)
