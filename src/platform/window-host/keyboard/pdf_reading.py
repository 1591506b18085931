"""
A PDF file read by the keyboard. The engine's viewer moves its pages only while these have the
keyboard, which they get by a click, or by a Tab for each of the viewer's tools.
"""

import json

from keyboard.keys import number_of, press_key, press_of, report_unused_key
from pages.scripts import APART
from qt import QtCore

Key = QtCore.Qt.Key
SHIFT = QtCore.Qt.KeyboardModifier.ShiftModifier

READING_KEYS = {
    Key.Key_Space,
    Key.Key_PageUp,
    Key.Key_PageDown,
    Key.Key_Home,
    Key.Key_End,
    Key.Key_Left,
    Key.Key_Right,
    Key.Key_Up,
    Key.Key_Down,
}
# How often, and after how long, it is asked whether the pages have the keyboard.
LOOKS, LOOK_MS = 20, 10

# The file fills the document, or a frame in it that has the keyboard.
FILE = "(document.activeElement?.contentDocument ?? document)"
# The pages are the last stop before the document's end.
GO_TO_END = f"""{{
  const file = {FILE};
  const isPdf = file.contentType === 'application/pdf';
  if (isPdf) {{
    const end = file.createElement('span');
    end.tabIndex = -1;
    end.style.position = 'fixed';
    end.onblur = () => end.remove();
    file.body.append(end);
    end.focus();
  }}
  isPdf;
}}"""
IS_PDF_IN_FRAME = "document.activeElement?.contentDocument?.contentType === 'application/pdf'"
HAS_LEFT_END = f"{FILE}.activeElement?.localName === 'embed'"
TELL_AROUND = """{
  const frame = document.activeElement;
  const { control: ctrlKey, alt: altKey, shift: shiftKey, meta: metaKey, key, code } = %PRESS%;
  const held = { ctrlKey, altKey, shiftKey, metaKey };
  const press = { ...held, key, code, bubbles: true, cancelable: true };
  if (frame?.contentDocument?.contentType === 'application/pdf')
    frame.dispatchEvent(new KeyboardEvent('keydown', press));
}"""


class PdfReading(QtCore.QObject):
    def __init__(self, page):
        super().__init__(page)
        self.page = page

    def eventFilter(self, _part, event):
        """The viewer keeps Escape for itself, by which the person leaves the file."""
        if event.type() == QtCore.QEvent.Type.KeyPress and event.key() == Key.Key_Escape:
            if self.page.is_from_outside:
                self.report_escape(event)
            else:
                self.tell_around(event)
        return False

    def take_unused(self, event):
        if event.key() not in READING_KEYS:
            self.tell_around(event)
        elif number_of(event) != 0:  # Else it was pressed below, and would be so without an end.
            press = event.key(), event.text(), event.modifiers()
            read_on = lambda is_pdf: is_pdf and self.enter_pages(press)
            self.page.runJavaScript(GO_TO_END, APART, read_on)

    def enter_pages(self, press):
        part = self.page.view.focusProxy()
        press_key(part, Key.Key_Backtab, "", SHIFT)

        def look(left):
            self.page.runJavaScript(HAS_LEFT_END, APART, lambda is_there: go_on(is_there, left))

        def go_on(is_there, left):
            if is_there:
                press_key(part, *press)
            elif left > 0:
                QtCore.QTimer.singleShot(LOOK_MS, lambda: look(left - 1))

        look(LOOKS)

    def tell_around(self, event):
        """What is pressed in a frame is for the workspace's page around it too."""
        press = press_of(event)
        if not self.page.is_from_outside and press is not None:
            self.page.runJavaScript(TELL_AROUND.replace("%PRESS%", json.dumps(press)), APART)

    def report_escape(self, event):
        """
        Reports an Escape key press if a PDF file in a frame has the focus. The PDF viewer uses the key
        itself, so Qt doesn't report it as unused.
        """
        press = press_of(event)

        def report_if_pdf(is_pdf):
            if is_pdf:
                report_unused_key(self.page, press)

        self.page.runJavaScript(IS_PDF_IN_FRAME, APART, report_if_pdf)
