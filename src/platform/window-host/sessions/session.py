"""Sessions: what pages share of storage, cookies, proxy and request rules."""

import contextlib
import os
import shutil
import time

from files import pdf_viewer
from files.downloads import take_download
from files.wanted_files import WantedFiles
from keyboard import text_keys
from language import speak
from limits.processes import end_same_process
from pages import kept_histories
from qt import QtCore, QtWebEngineCore
from sessions.client_hints import ClientHints
from sessions.cookies import Cookies
from sessions.schemes import Answers
from wire import Numbered, Refusal, operation

Profile = QtWebEngineCore.QWebEngineProfile
# What pages have at the program's end that are just being printed.
MOST_GOING_SECONDS = 1

sessions = Numbered()


def delete_now():
    QtCore.QCoreApplication.sendPostedEvents(None, QtCore.QEvent.Type.DeferredDelete.value)


def remove_whole(folder):
    """The engine still writes down which hosts it knew while its profile goes."""
    for _ in range(20):
        shutil.rmtree(folder, ignore_errors=True)
        time.sleep(0.05)
        if not os.path.exists(folder):
            return True
    return False


def close_all():
    """
    Closes all sessions, so that Chromium writes them to the disk and unlocks their folders. Returns False if a
    page that hangs has still not begun to print: Chromium would crash if the session of that page were closed.
    """
    end = time.monotonic() + MOST_GOING_SECONDS
    while any(session.going for session in sessions.values()) and time.monotonic() < end:
        QtCore.QCoreApplication.processEvents()
        time.sleep(0.01)
    for number, session in list(sessions.items()):
        if not session.going:
            session.close()
            del sessions[number]
    return not sessions


def own_processes():
    """Returns the processes that show our own pages. Some may show external pages too."""
    return set().union(*(session.own_processes() for session in sessions.values()))


class Session:
    """A profile of the engine with all that must live as long as it."""

    def __init__(self, number, folder, login):
        self.number = number
        self.folder = folder
        self.login = login
        self.requests = None
        self.user_agent = None
        self.client_hints = None
        self.languages = []
        self.schemes = set()
        self.shares_screens = False
        self.pages = set()
        # Destroyed, but not gone before they have begun to print: see `PagePrinting`.
        self.going = set()
        self.clearings = set()
        self.files = WantedFiles(self)
        # Those that its pages have had, with their beginnings.
        self.processes = {}
        self.open()

    def is_for_outside(self):
        """Our own pages have a bridge, or come from a scheme that the main side answers."""
        return not self.schemes and all(page.is_from_outside for page in self.pages)

    def open(self):
        # The application owns the profile, for it has to outlive its pages.
        application = QtCore.QCoreApplication.instance()
        if self.folder is None:
            self.profile = Profile(application)
        else:
            self.profile = Profile(f"session-{self.number}", application)
            # A newer engine may have written down what it was allowed.
            with contextlib.suppress(OSError):
                os.remove(os.path.join(self.folder, "permissions.json"))
            self.profile.setPersistentStoragePath(self.folder)
            # On the disk anybody could read there what pages have shown, mail too.
            self.profile.setHttpCacheType(Profile.HttpCacheType.MemoryHttpCache)
        self.ask_every_time()
        self.cookies = Cookies(self.number, self.profile.cookieStore())
        self.profile.downloadRequested.connect(lambda request: take_download(self, request))
        if self.requests is not None:
            self.profile.setUrlRequestInterceptor(self.requests)
        if self.user_agent is not None:
            self.profile.setHttpUserAgent(self.user_agent)
        for scheme in self.schemes:
            self.profile.installUrlSchemeHandler(scheme, Answers(self.number, self.profile))
        self.check_spelling()
        self.prepare_documents()
        # Else the engine itself says no, and nobody learns that the page has asked.
        setting = QtWebEngineCore.QWebEngineSettings.WebAttribute.ScreenCaptureEnabled
        self.profile.settings().setAttribute(setting, True)
        self.has_greeted = False
        self.greeting = None
        # By the engine's own numbers.
        self.downloads = {}

    def prepare_documents(self):
        """Anew with each language: the first comes after the first session."""
        self.profile.scripts().clear()
        pdf_viewer.prepare(self.profile)
        text_keys.prepare(self.profile)
        if self.client_hints is not None:
            self.client_hints.apply(self.profile)

    def close(self):
        """The engine writes it to the disk when its last page and then it itself are gone."""
        self.end_greeting()
        for download in list(self.downloads.values()):
            download.cancel()
        for clearing in list(self.clearings):
            clearing.end()
        delete_now()
        self.profile.deleteLater()
        delete_now()

    def own_processes(self):
        pages = self.pages | self.going
        return {page.renderProcessPid() for page in pages if not page.is_from_outside} - {0}

    def end_workers(self):
        """The engine lets what a page has left behind work on for minutes."""
        used = {page.renderProcessPid() for page in self.pages | self.going}
        for process in self.processes.keys() - used:
            end_same_process(process, self.processes.pop(process))

    def clear(self):
        """The engine itself clears little more than cookies; all else goes with the profile.

        True: it cannot go yet, and nothing was taken away.
        """
        # Sites put into them what they would know the person by.
        kept_histories.forget(self)
        if self.pages:
            raise Refusal("failed", "the session still has pages")
        if self.going:
            return True
        self.close()
        is_gone = self.folder is None or remove_whole(self.folder)
        self.open()
        if not is_gone:
            raise Refusal("failed", "some of the session's files are still there")
        return False

    def ask_every_time(self):
        """Newer engines would remember each permission, and write it down with the site's address."""
        policies = getattr(Profile, "PersistentPermissionsPolicy", None)
        if policies is not None:
            self.profile.setPersistentPermissionsPolicy(policies.AskEveryTime)

    def answer_scheme(self, scheme, on):
        if on and scheme not in self.schemes:
            self.schemes.add(scheme)
            self.profile.installUrlSchemeHandler(scheme, Answers(self.number, self.profile))
        elif not on and scheme in self.schemes:
            self.schemes.remove(scheme)
            self.profile.removeUrlScheme(scheme)

    def check_spelling(self):
        self.profile.setSpellCheckLanguages(self.languages)
        is_on = bool(self.languages)
        # Newer engines look for dictionaries even where it stays off.
        if is_on != self.profile.isSpellCheckEnabled():
            self.profile.setSpellCheckEnabled(is_on)

    def greet(self):
        """Shows the proxy the login for the first time; cookies too wait for some first load."""
        if self.has_greeted:
            return
        self.has_greeted = True
        self.greeting = QtWebEngineCore.QWebEnginePage(self.profile, self.profile)
        # The load fails by design; the engine's page about it would speak in the terminal.
        error_page = QtWebEngineCore.QWebEngineSettings.WebAttribute.ErrorPageEnabled
        self.greeting.settings().setAttribute(error_page, False)
        self.greeting.proxyAuthenticationRequired.connect(self.log_in)
        self.greeting.loadFinished.connect(self.end_greeting)
        self.greeting.load(QtCore.QUrl(self.login["greeting"]))

    def end_greeting(self, _loaded=None):
        if self.greeting is not None:
            self.greeting.deleteLater()
            self.greeting = None

    def log_in(self, _url, authenticator, _proxy):
        authenticator.setUser(self.login["user"])
        authenticator.setPassword(self.login["password"])


@operation("session.create")
def create(session, folder, login):
    sessions[session] = Session(session, folder, login)


@operation("app.language")
def change_language(language, words):
    speak(language, words)
    for session in sessions.values():
        session.prepare_documents()


@operation("session.scheme")
def answer_scheme(session, scheme, on):
    sessions[session].answer_scheme(scheme.encode(), on)


@operation("session.spelling")
def set_spelling(session, languages):
    sessions[session].languages = languages
    sessions[session].check_spelling()


@operation("session.share-screens")
def share_screens(session, on):
    sessions[session].shares_screens = on


@operation("session.clear")
def clear(session):
    return sessions[session].clear()


@operation("cookies.all")
def all_cookies(session):
    return list(sessions[session].cookies.known.values())


@operation("cookies.set")
def set_cookie(session, url, cookie):
    sessions[session].greet()
    return sessions[session].cookies.set(QtCore.QUrl(url), cookie)


@operation("cookies.remove")
def remove_cookie(session, url, name):
    return sessions[session].cookies.remove(QtCore.QUrl(url), name)


@operation("cookies.clear")
def clear_cookies(session):
    return sessions[session].cookies.clear()


@operation("session.end-workers")
def end_workers(session):
    sessions[session].end_workers()


@operation("session.user-agent")
def set_user_agent(session, text):
    entry = sessions[session]
    if text is not None:
        entry.user_agent = text
        entry.profile.setHttpUserAgent(text)
    return entry.profile.httpUserAgent()


@operation("session.client-hints")
def set_client_hints(session, hints):
    entry = sessions[session]
    entry.client_hints = ClientHints(**hints)
    entry.prepare_documents()
