"""What the engine leaves undone for the fields of a page."""

import surroundings
from pages.scripts import APART, PAGE, run_in_every_document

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


# The page's process crashes or runs out of memory if a page moves elements by `aria-owns` while a screen reader
# is on. So this removes the attribute before Chromium reads it, in shadow trees too.
REMOVE_OWNS = """{
  const { attachShadow } = Element.prototype;
  const watch = root => {
    const removeAll = () => {
      for (const owner of root.querySelectorAll('[aria-owns]')) owner.removeAttribute('aria-owns');
    };
    new MutationObserver(removeAll).observe(root, {
      attributeFilter: ['aria-owns'], childList: true, subtree: true,
    });
  };
  Element.prototype.attachShadow = function (options) {
    const root = attachShadow.call(this, options);
    watch(root);
    return root;
  };
  watch(document);
}"""


def prepare(page):
    """Makes every document of an external page run the scripts above."""
    for script in (KEEP_WORDS, ASK_ONCE):
        run_in_every_document(page, script, APART, frames=True)
    if surroundings.has_readers:
        run_in_every_document(page, BE_NEW, APART, frames=True)
        run_in_every_document(page, REMOVE_OWNS, PAGE, frames=True)
