"""
A site that wants a name and password before it shows a page. The engine holds up every window until
it has them, and any page can have any site ask, by a picture's address alone. So all hear no at
once, and only for the page itself is the person asked, above what the site shows to strangers.
"""

from functools import partial
from urllib.parse import urlsplit

from addresses import text_of
from language import texts
from qt import QtWidgets, refuse_login
from questions.above_page import AbovePage, Asker, Button, Buttons
from questions.labels import Words


def site_of(url):
    parts = urlsplit(text_of(url))
    return f"{parts.scheme}://{parts.netloc.rpartition('@')[2]}"


class PageLogins(Asker):
    def __init__(self, page):
        super().__init__(page)
        # What the person has answered: for the load that comes next, and for the one under way.
        self.next = self.login = None
        # The names that this load has tried, by their sites: one that asks again did not want it.
        self.tried = {}
        page.authenticationRequired.connect(self.answer)
        page.loadFinished.connect(self.forget)

    def begin(self):
        """A load has begun; the engine tells it itself only when no other was under way."""
        self.end_question()
        self.login, self.next, self.tried = self.next, None, {}

    def forget(self, _loaded):
        self.login = None

    def answer(self, url, authenticator):
        login = self.login if self.is_for_page(url) else None
        if login is not None and login["site"] == site_of(url):
            self.login, self.tried = None, {login["site"]: login["name"]}
            authenticator.setUser(login["name"])
            authenticator.setPassword(login["password"])
            return
        refuse_login(authenticator)
        if self.is_for_page(url) and self.page.is_from_outside:
            self.end_question()
            self.question = LoginQuestion(self.page, url, self.tried.get(site_of(url), ""))

    def is_for_page(self, url):
        asked, _, _place = self.page.sent_to[True].partition("#")
        return self.page.is_leaving_document() and text_of(url) == asked

    def log_in(self, url, name, password):
        self.end_question()
        self.next = {"site": site_of(url), "name": name, "password": password}
        self.page.once_free(lambda: self.page.load(url))


class LoginQuestion(AbovePage):
    HEIGHT = 260

    def __init__(self, page, url, refused_name):
        super().__init__(page.view, refuse=page.logins.end_question)
        self.log_in = partial(page.logins.log_in, url)
        self.name, self.password = self.field("name"), self.field("password")
        self.password.setEchoMode(QtWidgets.QLineEdit.EchoMode.Password)
        buttons = Buttons(Button.Ok | Button.Cancel)
        buttons.accepted.connect(self.go_on)
        self.name.setText(refused_name)
        question = Words(texts["refused" if refused_name else "question"])
        first = self.password if refused_name else self.name
        self.ask(site_of(url), [question, self.name, self.password], buttons, first)

    def field(self, what):
        field = QtWidgets.QLineEdit()
        field.setPlaceholderText(texts[what])
        field.setAccessibleName(texts[what])
        field.returnPressed.connect(self.go_on)
        return field

    def go_on(self):
        """Some sites want a name alone."""
        if not self.name.text():
            self.name.setFocus()
        elif not self.password.text() and not self.password.hasFocus():
            self.password.setFocus()
        else:
            self.log_in(self.name.text(), self.password.text())
