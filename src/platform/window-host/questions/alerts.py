"""
What a page tells and asks the person by `alert` and `confirm`. The engine's own way would hold up
every page until there is an answer: a request that is answered late holds up its page alone.
"""

import json
import secrets

from addresses import host_of
from limits.allowances import MOST_LETTERS, Allowance
from pages.scripts import PAGE, run_in_every_document
from pages.view import is_on_screen
from qt import QtCore, QtWebEngineCore, QtWidgets
from questions.above_page import AbovePage, Button, Buttons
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

# By the word that each page alone knows.
views = {}


def register():
    """Before there is an application."""
    scheme, flag = Scheme(SCHEME), Scheme.Flag
    scheme.setSyntax(Scheme.Syntax.Path)
    # What a site says of its own requests does not concern these.
    scheme.setFlags(flag.SecureScheme | flag.CorsEnabled | flag.ContentSecurityPolicyIgnored)
    Scheme.registerScheme(scheme)


def let_ask(page):
    word, profile = secrets.token_hex(16), page.profile()
    if profile.urlSchemeHandler(SCHEME) is None:
        profile.installUrlSchemeHandler(SCHEME, Questions(profile))
    views[word] = page.view
    page.destroyed.connect(lambda: views.pop(word))
    run_in_every_document(page, ASK % json.dumps(word), PAGE)


class Questions(QtWebEngineCore.QWebEngineUrlSchemeHandler):
    def __init__(self, profile):
        super().__init__(profile)
        self.allowance = Allowance(at_once=10, a_second=2)

    def requestStarted(self, job):
        word, _, rest = job.requestUrl().path().partition("/")
        buttons, _, text = rest.partition("/")
        view = views.get(word)
        site = view and site_of(job, view)
        if site and can_ask(view) and self.allowance.suffices(view):
            Question(view, job, site, text[:MOST_LETTERS], buttons == "two")
        else:
            job.fail(job.Error.RequestDenied)


def site_of(job, view):
    """Some have their pages belong to nobody. Without a name their words would pass for the program's."""
    return host_of(job.initiator()) or host_of(view.page().url())


def can_ask(view):
    """Where the person sees it, one question at a time: a page could also ask without waiting."""
    is_asking = any(other.isVisible() for other in view.findChildren(AbovePage))
    return is_on_screen(view) and not is_asking


def open_questions(view):
    """Until they are answered, the page does nothing else."""
    return [question for question in view.findChildren(Question) if not question.isHidden()]


class Question(AbovePage):
    """Goes when the page has its answer."""

    def __init__(self, view, job, site, text, has_choice):
        super().__init__(view)
        self.job = job
        job.destroyed.connect(self.deleteLater)
        long_words = QtWidgets.QScrollArea(widgetResizable=True)
        long_words.setFrameShape(QtWidgets.QFrame.Shape.NoFrame)
        long_words.setWidget(Words(text))
        buttons = Buttons(Button.Ok | Button.Cancel if has_choice else Button.Ok)
        buttons.accepted.connect(lambda: self.answer(b"yes"))
        self.ask(site, [long_words], buttons, buttons.button(Button.Ok))

    def refuse(self):
        self.answer(b"no")

    def answer(self, text):
        self.leave()  # There is only one answer.
        data = QtCore.QBuffer(self.job)
        data.setData(text)
        self.job.reply(b"text/plain", data)
