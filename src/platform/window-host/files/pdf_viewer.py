"""The engine's own viewer of PDF files, which is a page of its own: see `pdf_viewer.js`."""

import json
import os
import pathlib

from language import texts
from pages.scripts import APART, PAGE, run_in_every_document

# What stands anywhere else is not told the word: a site can put frames of its own around a file.
ORIGIN = "chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai"
WORD = os.urandom(16).hex()

ANSWER = "if (location.origin === %s) ((WORD, NO_FORMS) => {\n%s})(%s, %s)"
# Its pages stand in a frame of their own, to which a key comes before it comes to a field.
ONLY_READ = """{
  const isFile = () => document.activeElement?.type === 'application/x-google-chrome-pdf';
  const isWriting = ({ key, code, ctrlKey, metaKey }) =>
    ctrlKey || metaKey
      ? ['KeyV', 'KeyX'].includes(code)
      : /^(?:[^ ]|Enter|Backspace|Delete)$/u.test(key);
  const tellViewer = () => parent.postMessage('used', '*');
  for (const press of ['keydown', 'keypress'])
    addEventListener(press, event => {
      if (!isFile() || !isWriting(event)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      tellViewer();
    }, true);
  addEventListener('pointerup', () => isFile() && tellViewer(), true);
}"""


def prepare(profile):
    text = pathlib.Path(__file__).with_suffix(".js").read_text("utf-8")
    answer = ANSWER % (json.dumps(ORIGIN), text, json.dumps(WORD), json.dumps(texts["noForms"]))
    run_in_every_document(profile, answer, PAGE)
    run_in_every_document(profile, ONLY_READ, APART, frames=True)
