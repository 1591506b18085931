"""Addresses of the program's own: a session's pages ask for them, and the main side answers."""

import base64
import itertools

from addresses import text_of
from qt import QtCore, QtWebEngineCore
from wire import Numbered, operation, tell

Scheme = QtWebEngineCore.QWebEngineUrlScheme

numbers = itertools.count(1)
requests = Numbered()


def register(names):
    """Before the first session."""
    for name in names:
        scheme = Scheme(name.encode())
        scheme.setSyntax(Scheme.Syntax.Host)
        # A page that came over a safe way may show and play what stands there.
        scheme.setFlags(Scheme.Flag.SecureScheme)
        Scheme.registerScheme(scheme)


class Answers(QtWebEngineCore.QWebEngineUrlSchemeHandler):
    """For one scheme of one session; lives as long as the engine's profile."""

    def __init__(self, session, profile):
        super().__init__(profile)
        self.session = session

    def requestStarted(self, job):
        number = next(numbers)
        requests[number] = Request(job)
        job.destroyed.connect(lambda: requests.pop(number, None))
        url, method = text_of(job.requestUrl()), bytes(job.requestMethod()).decode()
        tell("scheme.asked", session=self.session, request=number, url=url, method=method)


class Request:
    def __init__(self, job):
        self.job = job
        self.body = QtCore.QBuffer(job)
        self.body.open(QtCore.QIODevice.OpenModeFlag.ReadWrite)


@operation("scheme.add")
def add(request, data):
    requests[request].body.write(base64.b64decode(data))


@operation("scheme.answer")
def answer(request, type):
    entry = requests[request]
    entry.body.seek(0)
    entry.job.reply(type.encode(), entry.body)


@operation("scheme.redirect")
def redirect(request, url):
    requests[request].job.redirect(QtCore.QUrl(url))


@operation("scheme.refuse")
def refuse(request):
    requests[request].job.fail(QtWebEngineCore.QWebEngineUrlRequestJob.Error.UrlNotFound)
