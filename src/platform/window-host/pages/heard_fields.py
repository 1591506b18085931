"""
The engine tells where the caret stands before it tells of the field, at which screen readers say nothing.
A field whose role changes is new to them.
"""

from pages.scripts import APART, run_in_every_document

BE_NEW = """addEventListener('focus', ({ target }) => {
  if (!(target instanceof Element) || !target.matches('input, textarea')) return;
  const role = target.getAttribute('role');
  target.setAttribute('role', role === 'none' ? 'group' : 'none');
  if (role === null) target.removeAttribute('role');
  else target.setAttribute('role', role);
}, { capture: true })"""


def prepare(page):
    run_in_every_document(page, BE_NEW, APART, frames=True)
