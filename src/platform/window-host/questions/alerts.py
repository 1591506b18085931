"""
What a page tells and asks the person by `alert` and `confirm`. The engine's own way would hold up
every page until there is an answer: a request that is answered late holds up its page alone.
"""

import json
import math
import os
import time

from addresses import host_of
from limits.allowances import MOST_LETTERS, Allowance
from pages.gestures import RECENT_SECONDS
from pages.scripts import PAGE, run_in_every_document
from pages.visibility import is_on_screen
from qt import QtCore, QtWebEngineCore, QtWidgets
from questions.above_page import AbovePage, Button, Buttons, is_asked_above
from questions.labels import Words

Scheme = QtWebEngineCore.QWebEngineUrlScheme

SCHEME = b"question"
ASK = """{
  const ask = (buttons, text) => {
    try {
      const [words, question] = [String(text).slice(0, 1000), new XMLHttpRequest()];
      question.open('GET', `question:${%s}/${buttons}/${encodeURIComponent(words)}`, false);
      question.send();
      return question.responseText === 'yes';
    } catch {
      return false;
    }
  };
  window.alert = (text = '') => void ask('one', text);
  window.confirm = (text = '') => ask('two', text);
}"""

# Of a step inside the same document the engine may tell a moment after the page has asked there.
TOLD_MS = 250

# By the words that their documents alone know.
alerts = {}


def register():
    """Before there is an application."""
    scheme, flag = Scheme(SCHEME), Scheme.Flag
    scheme.setSyntax(Scheme.Syntax.Path)
    # What a site says of its own requests does not concern these.
    scheme.setFlags(flag.SecureScheme | flag.CorsEnabled | flag.ContentSecurityPolicyIgnored)
    Scheme.registerScheme(scheme)


class PageAlerts:
    """
    What the person leaves asks them nothing more: one alert after the other would keep it there for
    ever. The next document does, by a word of its own, since nothing else tells the two apart in time.
    """

    def __init__(self, page):
        self.page = page
        self.word = self.script = None
        self.left_at = -math.inf
        # Where the person went, if that may lie in the same document.
        self.place = None

    def begin(self):
        profile = self.page.profile()
        if profile.urlSchemeHandler(SCHEME) is None:
            profile.installUrlSchemeHandler(SCHEME, Questions(profile))
        self.page.destroyed.connect(self.end)
        self._renew()

    def end(self):
        for word in [word for word, known in alerts.items() if known is self]:
            del alerts[word]

    def leave(self, place):
        """The person sends the page elsewhere."""
        self.left_at = time.monotonic()
        self.place = None if place == self.page.url() else place
        if self.script is not None and not self.page.process.is_gone:
            self.page.scripts().remove(self.script)
            self._renew()

    def _renew(self):
        self.word = os.urandom(16).hex()
        alerts[self.word] = self
        self.script = run_in_every_document(self.page, ASK % json.dumps(self.word), PAGE)

    def may_ask(self, word, site):
        """Where the person sees it, one question at a time: a page could also ask without waiting."""
        view = self.page.view
        is_asking = is_asked_above(view)
        # One that is asked whether it would stay could not answer.
        is_free = is_on_screen(view) and not is_asking and self.page.leaving.closing is None
        return is_free and self._is_shown(site) and not self.is_left(word)

    def _is_shown(self, site):
        """
        Else its words would pass for another site's or, without a name, for the program's: some have
        their pages belong to nobody. An empty page is written by the one that has opened it.
        """
        return site != "" and host_of(self.page.url()) in ("", site)

    def is_left(self, word):
        if word == self.word or self.page.url() == self.place:
            return False
        is_recent = time.monotonic() - self.left_at < RECENT_SECONDS
        return is_recent or self.page.own_load is not None


class Questions(QtWebEngineCore.QWebEngineUrlSchemeHandler):
    def __init__(self, profile):
        super().__init__(profile)
        self.allowance = Allowance(at_once=10, a_second=2)

    def requestStarted(self, job):
        word = job.requestUrl().path().partition("/")[0]
        if word in alerts and alerts[word].is_left(word):
            # Not the job's own: Python would take that for garbage, and the engine end with its timer.
            once_told = QtCore.QTimer(self, singleShot=True, interval=TOLD_MS)
            for end in (once_told.stop, once_told.deleteLater):
                job.destroyed.connect(end)
            once_told.timeout.connect(lambda: self.decide(job))
            once_told.start()
        else:
            self.decide(job)

    def decide(self, job):
        word, _, rest = job.requestUrl().path().partition("/")
        buttons, _, text = rest.partition("/")
        asking, site = alerts.get(word), host_of(job.initiator())
        view = asking and asking.page.view
        if asking and asking.may_ask(word, site) and self.allowance.suffices(view):
            Question(view, job, site, text[:MOST_LETTERS], buttons == "two")
        else:
            job.fail(job.Error.RequestDenied)


def open_questions(view):
    """Until they are answered, the page does nothing else."""
    return [question for question in view.findChildren(Question) if not question.isHidden()]


class Question(AbovePage):
    """Goes when the page has its answer."""

    def __init__(self, view, job, site, text, has_choice):
        super().__init__(view, refuse=lambda: self.answer(b"no"))
        self.job = job
        job.destroyed.connect(self.deleteLater)
        long_words = QtWidgets.QScrollArea(widgetResizable=True)
        long_words.setFrameShape(QtWidgets.QFrame.Shape.NoFrame)
        long_words.setWidget(Words(text))
        buttons = Buttons(Button.Ok | Button.Cancel if has_choice else Button.Ok)
        buttons.accepted.connect(lambda: self.answer(b"yes"))
        self.ask(site, [long_words], buttons, buttons.button(Button.Ok))

    def answer(self, text):
        self.leave()  # There is only one answer.
        data = QtCore.QBuffer(self.job)
        data.setData(text)
        self.job.reply(b"text/plain", data)
