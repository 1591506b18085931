"""
The engine writes the words of an empty field for a date from left to right, letter by letter. Nobody can
read Arabic so.
"""

from pages.scripts import APART, run_in_every_document

KEEP_WORDS = """if (navigator.language.startsWith('ar')) {
  const style = new CSSStyleSheet();
  for (const part of ['day', 'month', 'year'])
    style.insertRule(`::-webkit-datetime-edit-${part}-field { unicode-bidi: isolate !important }`);
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, style];
}"""


def prepare(page):
    run_in_every_document(page, KEEP_WORDS, APART, frames=True)
