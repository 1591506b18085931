"""
What a page from outside downloads unasked. The first file passes, and one for each thing that the
person does in it; for further ones they are asked once, above the page.
"""

import math

from language import texts
from questions.above_page import AbovePage, Asker, Button, Buttons
from questions.labels import Words

# Each has its connection and its place on the disk.
MOST_WAITING = 20


class PageDownloads(Asker):
    def __init__(self, page):
        super().__init__(page)
        # So many pass.
        self.free = 1
        # What the person last did, as far as a file has come for it.
        self.spent = -math.inf
        # What the person has said to further ones, by the sites that wanted them.
        self.answers = {}
        # Those of one site.
        self.waiting = []
        self.site = None
        # They send the page where it goes next. One that goes by itself gets nothing new for that.
        self.is_persons = False

    def go(self, own):
        """`own`: from around the page, which may lead to a file as well."""
        self.is_persons = own or self.page.view.gestures.is_recent()
        if own:
            self.free = max(self.free, 1)

    def begin(self):
        """Another document is there."""
        self.end(False)
        if self.is_persons:
            self.free, self.answers = max(self.free, 1), {}

    def is_asked(self):
        gestures = self.page.view.gestures
        is_new = gestures.is_recent() and gestures.last > self.spent
        self.spent = gestures.last
        return is_new

    def may_come(self, site):
        """None: once the person has said so."""
        # What they did in a new document is spent with its first file.
        if self.is_asked() or self.free > 0:
            self.free = max(self.free - 1, 0)
            return True
        if self.waiting and (site != self.site or len(self.waiting) >= MOST_WAITING):
            return False
        return self.answers.get(site)

    def ask(self, download, site):
        self.waiting.append(download)
        self.site = site
        if self.question is None:
            self.question = DownloadsQuestion(self.page, site)

    def decide(self, answer):
        self.answers[self.site] = answer
        self.end(answer)

    def end(self, lets_come):
        self.end_question()
        waiting, self.waiting = self.waiting, []
        for download in waiting:
            if download.has_ended():
                continue
            if lets_come:
                download.let_come()
            else:
                download.cancel()


class DownloadsQuestion(AbovePage):
    def __init__(self, page, site):
        decide = page.downloads.decide
        super().__init__(page.view, refuse=lambda: decide(False))
        buttons = Buttons(Button.Yes | Button.No)
        buttons.accepted.connect(lambda: decide(True))
        question = Words(texts["downloads"])
        self.ask(site, [question], buttons, buttons.button(Button.No))
