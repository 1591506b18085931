"""
What only the engine's own viewer of PDF files knows: what the person has written into a form there, and
the password that they typed. It is a page of its own, which answers what it is asked through a port.
"""

import json
import os

from pages.scripts import APART, PAGE, run_in_every_document

# What stands anywhere else is not told the word: a site can put frames of its own around a file.
ORIGIN = "chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai"

# The site from which a file came may have what was written into it, but nobody else; and no site the
# password. Our own scripts say this word.
WORD = os.urandom(16).hex()

ANSWER = """if (location.origin === %s) {
  let password = '';
  customElements.whenDefined('pdf-viewer').then(() => {
    const hear = ({ detail }) => password = detail.password;
    document.querySelector('pdf-viewer').shadowRoot.addEventListener('password-submitted', hear, true);
  });
  const written = async () => {
    const { viewer } = window;
    // It takes the caret out of the form. Newer engines say in which kind of field that is.
    const isWriting = viewer?.isFormFieldFocused_ || (viewer?.formFieldFocus_ ?? 'none') !== 'none';
    if (!viewer?.hasEdits_ && !isWriting) return null;
    // Older engines have a number for it, and end at a word.
    const edited = chrome.pdfViewerPrivate?.SaveRequestType?.EDITED ?? 2;
    return (await viewer.currentController.save(edited))?.dataToSave ?? null;
  };
  addEventListener('message', async event => {
    const { data, origin, ports: [port] } = event;
    if (data?.type !== 'written') return;
    event.stopImmediatePropagation();
    const isOurs = data.word === %s;
    const site = new URL(window.viewer?.browserApi.getStreamInfo().originalUrl ?? 'about:blank').origin;
    const file = isOurs || (site === origin && site !== 'null') ? await written().catch(() => null) : null;
    port.postMessage({ file, password: isOurs ? password : '' });
  });
}"""
# By Escape the person leaves the file: a field would first forget what was written into it.
KEEP_FIELD = """addEventListener('keydown', event => {
  const isFile = document.activeElement?.type === 'application/x-google-chrome-pdf';
  if (event.key === 'Escape' && isFile) event.preventDefault();
}, true);"""


def prepare(profile):
    run_in_every_document(profile, ANSWER % (json.dumps(ORIGIN), json.dumps(WORD)), PAGE)
    run_in_every_document(profile, KEEP_FIELD, APART, frames=True)
