"""
Whoever clicks a field for files twice means one choice. The engine would ask for another after it, and what
that is answered takes the place of the first.
"""

from pages.scripts import APART, run_in_every_document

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


def prepare(page):
    run_in_every_document(page, ASK_ONCE, APART, frames=True)
