"""The engine's own viewer of PDF files, which is a page of its own: see `pdf_viewer.js`."""

import json
import os
import pathlib

from pages.scripts import APART, PAGE, run_in_every_document

# What stands anywhere else is not told the word: a site can put frames of its own around a file.
ORIGIN = "chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai"
WORD = os.urandom(16).hex()

ANSWER = "if (location.origin === %s) (WORD => {\n%s})(%s)"
# By Escape the person leaves the file: a field would first forget what was written into it.
KEEP_FIELD = """addEventListener('keydown', event => {
  const isFile = document.activeElement?.type === 'application/x-google-chrome-pdf';
  if (event.key === 'Escape' && isFile) event.preventDefault();
}, true);"""


def prepare(profile):
    text = pathlib.Path(__file__).with_suffix(".js").read_text("utf-8")
    answer = ANSWER % (json.dumps(ORIGIN), text, json.dumps(WORD))
    run_in_every_document(profile, answer, PAGE)
    run_in_every_document(profile, KEEP_FIELD, APART, frames=True)
