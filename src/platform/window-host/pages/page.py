"""One page: what it may do, and what it tells."""

from addresses import document_of, host_of, origin_of, text_of
from files.choosing import choose_files
from files.page_printing import PagePrinting
from limits.allowances import LONGEST_ADDRESS, Allowance, is_too_long
from limits.pulse import Pulse
from pages.bridge import Bridge
from pages.clipboard import PageClipboard
from pages.kept_histories import tell_typed
from pages.permissions import PagePermissions
from pages.process import PageProcess
from pages.screen_sharing import ScreenSharing
from pages.scripts import APART
from pages.titles import PageTitles
from pages.untold_ends import UntoldEnd
from pages.view import View
from qt import QtCore, QtWebEngineCore
from questions.alerts import PageAlerts
from questions.downloads import PageDownloads
from questions.leaving import AGAIN, HOLD_RELOAD, PageLeaving, stay_words
from questions.logins import PageLogins
from wire import Numbered, ask, catch_up, tell

WebPage = QtWebEngineCore.QWebEnginePage
Action = WebPage.WebAction
# A link that the person opened by the middle button, or with Ctrl.
BEHIND = QtWebEngineCore.QWebEngineNewWindowRequest.DestinationType.InNewBackgroundTab
Loading = QtWebEngineCore.QWebEngineLoadingInfo.LoadStatus
Navigation = QtWebEngineCore.QWebEngineNavigationRequest.NavigationType
Setting = QtWebEngineCore.QWebEngineSettings.WebAttribute

# Older engines say it of a window that is wanted without an address.
NO_ADDRESS = "about:blank#blocked"
CANCELLED = -3
# What our own rules have refused: newer engines say it as of a file that may not be read.
BLOCKED, DENIED = -20, -10
# The answer to what a form has sent, which comes from the cache alone unless it is sent again.
NOT_KEPT = -400
# The engine's word for a load that ended with the document's place. It comes late: the next has begun.
DISCARDED = "Discarded"

pages = Numbered()


class Page(WebPage):
    def __init__(self, number, session, token):
        super().__init__(session.profile, QtCore.QCoreApplication.instance())
        self.number = number
        self.session = session
        # By it our own pages read what the main side knows.
        self.token = token
        self.is_from_outside = token is None
        self.view = View(self)
        self.zoom = 1.0
        self.bridge = Bridge(self)
        self.permissions = PagePermissions(self)
        self.sharing = ScreenSharing(self)
        self.clipboard = PageClipboard(self)
        self.logins = PageLogins(self)
        self.leaving = PageLeaving(self)
        self.alerts = PageAlerts(self)
        self.downloads = PageDownloads(self)
        self.printing = PagePrinting(self)
        # What would send it elsewhere, or end it, and may not just now.
        self.waiting = []
        self.pulse = Pulse(self, lambda on: self._tell("page.responsive", responsive=on))
        self.titles = PageTitles(self, lambda title: self._tell("page.title", title=title))
        self.process = PageProcess(self, lambda loss: self._tell("page.gone", **loss))
        # The number and the address of a `page.load` that has not begun.
        self.asked_load = None
        self.asked_address = QtCore.QUrl()
        # The address to which the last one has led since.
        self.own_load = None
        # The person has led the main frame where it goes, however often it is sent on from there.
        self.led_by_person = False
        # Where the main side last sent it by its history or a reload.
        self.own_move = None
        # The engine fills what it is loading with what was typed there.
        self.comes_back = False
        # From `kept_histories`, or it is on its way from there.
        self.came_back = False
        # Where the person wrote, from just before it goes until it has come back.
        self.caret = ""
        # Where the main frame went last, and any frame inside it: a redirect comes from there.
        self.sent_to = {True: "", False: ""}
        # The main frame went there with what a form has posted.
        self.posts_form = False
        # Where the answer to such a form stands.
        self.answer_at = None
        # Without being asked, a page can give itself an address of any length.
        self.has_long_way = False
        # The address that the main frame is loading.
        self.loading = None
        self.committed = False
        # Where the one before was still on its way to: it may come all the same, before this one.
        self.overtaken = ()
        self.untold_end = UntoldEnd(self, self._finished, self._cancelled)
        # When the person was last at the place before.
        self.last_visit = None
        # The engine has named it before it came, and will not do so again.
        self.comes_unsaid = False
        # The address of the document that stands there.
        self.here = QtCore.QUrl()
        # The number of the last one in the page, and whether it goes by the letters' case.
        self.search = None
        session.pages.add(self)
        for setting in (Setting.ErrorPageEnabled, Setting.AutoLoadIconsForPage):
            self.settings().setAttribute(setting, False)
        # Of all its frames.
        self.moves = Allowance(at_once=100, a_second=20)
        self._listen()

    def _listen(self):
        self.navigationRequested.connect(self._may_navigate)
        self.loadingChanged.connect(self._loading_changed)
        self.urlChanged.connect(self._address_changed)
        self.loadProgress.connect(self._progressed)
        self.recentlyAudibleChanged.connect(lambda on: self._tell("page.audible", audible=on))
        self.newWindowRequested.connect(self._wants_window)
        self.certificateError.connect(self._judge_certificate)
        self.proxyAuthenticationRequired.connect(self.session.log_in)
        self.windowCloseRequested.connect(self._closes)
        self.printRequested.connect(self._wants_print)
        if hasattr(self, "printRequestedByFrame"):  # Older engines tell it as the page's own wish.
            self.printRequestedByFrame.connect(self._wants_print)

    def _tell(self, event, **args):
        tell(event, page=self.number, **args)

    def setVisible(self, visible):
        """What one that rests has left would hold up the screen again."""
        super().setVisible(visible and not self.pulse.rests)

    def show_if_seen(self):
        self.setVisible(self.view.isVisible() or not self.view.throttled)

    def is_held(self):
        """The engine would end, and all windows with it, where the page went now, away or elsewhere."""
        return self.printing.is_beginning or self.sharing.is_in_step()

    def once_free(self, run, waits=True):
        """Whatever sends the page elsewhere, or ends it. It is shown no screen that it still waits for."""
        self.sharing.end()
        if not waits or self.pulse.is_silent():
            self.printing.give_way()
        if run not in self.waiting:  # Whoever ends a greedy page says so again and again.
            self.waiting.append(run)
        self.go_on()

    def go_on(self):
        while self.waiting and not self.is_held():
            self.waiting.pop(0)()

    def is_leaving_document(self):
        return self.loading is not None and not self.committed

    def _may_navigate(self, request):
        """Comes before the load begins, and again for every redirect of it."""
        url, main = request.url(), request.isMainFrame()
        # What stood there would load by itself.
        is_left = self.process.loss or self.process.refuses_all
        if is_left or (main and self.printing.holds_page()):
            request.reject()
            return
        if main and url == AGAIN:
            request.reject()
            self.leaving.hear_reload()
            return
        if main:
            self.take_note()
        kind = request.navigationType()
        # A page that reloads or replaces itself comes as a redirect too, but only once it is there.
        redirect = kind == Navigation.RedirectNavigation and (not main or self.is_leaving_document())
        own = main and not redirect and (url == self.own_move or kind == Navigation.TypedNavigation)
        if main and not redirect:
            self.own_move = None
            self.led_by_person = own or self.view.gestures.is_recent()
            self.downloads.go(own)
        may_go = own or self._may_go(request, self.sent_to[main] if redirect else None)
        if not self.leaving.may_set_out(request, own, may_go):
            if own:
                self.end_asked_load(False)
                self.leaving.let_go()
            request.reject()
            return
        self.clipboard.follow(url, main)
        if main:
            self.posts_form = kind == Navigation.FormSubmittedNavigation
            self.own_load = url if (self.own_load if redirect else own) else None
            if not redirect:
                self._begin(text_of(url))
        self.sent_to[main] = text_of(url)

    def _may_go(self, request, redirected_from):
        url, main = request.url(), request.isMainFrame()
        address = text_of(url)
        if self.is_from_outside and (not self.moves.suffices() or is_too_long(address)):
            return False
        return ask(
            "page.navigate",
            page=self.number,
            url=address,
            mainFrame=main,
            redirectedFrom=redirected_from,
            byLink=request.navigationType() == Navigation.LinkClickedNavigation,
            byPerson=main and self.led_by_person if url.scheme() == "https" else self.view.gestures.take(),
        )

    def hear_request(self, url, method):
        """Many forms only ask. A worker of the site may take the request, and nobody hears of it."""
        if text_of(url) == self.sent_to[True]:
            self.posts_form = method == "POST"

    def answers_form(self):
        """Loaded anew, that is sent again, unless the page has given itself another address since."""
        return document_of(self.here) == self.answer_at

    def end_asked_load(self, is_there):
        """It begins no other document."""
        load, self.asked_load = self.asked_load, None
        if load is not None:
            self._tell("page.load-ended", load=load, isThere=is_there)

    def _begin(self, url, is_asked=True):
        if self.loading is not None:
            self._tell("page.failed", code=CANCELLED, url=self.loading)
        load = self.asked_load if is_asked else None
        if is_asked:
            self.asked_load = None
        self.overtaken = (self.loading, self.sent_to[True]) if self.is_leaving_document() else ()
        self.loading, self.committed = url, False
        self.untold_end.is_due = False
        self.last_visit = self.history().currentItem().lastVisited()
        self.comes_unsaid &= load is not None
        self.logins.begin()
        self.leaving.end()
        self._tell("page.started", url=url, load=load)
        self.process.bound()

    def _loading_changed(self, info):
        url = text_of(info.url())
        if self.process.loss:
            if info.status() != Loading.LoadStartedStatus:
                self.process.tell_loss()
            return
        if info.status() == Loading.LoadStartedStatus:
            self.untold_end.is_due = False
            if info.url().scheme() == "about":
                # These begin without having been asked for, and late: another may be asked for by then.
                self._begin(url, is_asked=info.url() == self.asked_address)
            return
        if info.errorString() == DISCARDED:
            return
        code = info.errorCode()
        if code == DENIED and not info.url().isLocalFile():
            code = BLOCKED
        if self.process.is_gone and self.committed:
            self._end_loading()  # It went with its process, which has been told.
        elif code < 0:
            if code == NOT_KEPT:
                self.process.is_gone = False  # Else it would be looked for once more.
            by_person = self.view.gestures.is_recent()
            self._tell("page.failed", code=code, word=info.errorString(), url=url, byPerson=by_person)
            self._end_loading()
        elif self.is_leaving_document() and not self._is_awaited(info.url()):
            self.untold_end.wait()
        else:
            if not self.committed:
                self._went(info.url())  # The same address again changes no address.
            self._finished(code)

    def _finished(self, answer):
        self._tell("page.finished", isError=answer >= 400)
        if self.comes_back:
            tell_typed(self)
        self._end_loading()

    def _cancelled(self):
        self._tell("page.failed", code=CANCELLED, url=self.loading)
        self._end_loading()

    def _end_loading(self):
        self.loading, self.own_load, self.comes_back = None, None, False
        self.leaving.let_go()

    def url(self):
        """The engine names the document that is on its way, once the one before changes its own address."""
        return self.here

    def _address_changed(self, url):
        """Also of a document that goes, and by itself can only have another address of its own site."""
        last = self.history().currentItem().url()
        is_own = origin_of(url) == origin_of(self.here)
        if url == last and (self._is_awaited(url) or not is_own or not self.is_leaving_document()):
            self._went(url)
            return
        self.comes_unsaid = url != last
        # The other one is on its way: a new one the engine has named, the way back leads the history.
        self._tell_address(url if is_own else last, in_place=True)

    def _is_awaited(self, url):
        return text_of(url) in (self.loading, self.sent_to[True])

    def is_as_it_came_back(self, address):
        """Its fields may still be empty then, or the engine not know yet with what it has filled them."""
        is_there = text_of(self.here) == address and self.view.gestures.has_none()
        return self.came_back and (self.here.isEmpty() or is_there)

    def take_note(self):
        """The engine may name a document only after that has set out again."""
        if not self.is_leaving_document():
            return
        last = self.history().currentItem()
        if self._is_awaited(last.url()) and last.lastVisited() != self.last_visit:
            self._went(last.url())

    def _progressed(self, _):
        url = super().url()
        is_unsaid = self.comes_unsaid and self.is_leaving_document()
        if is_unsaid and url == self.history().currentItem().url():
            self._went(url)

    def _tell_address(self, url, in_place):
        self.here, address = url, text_of(url)
        self.has_long_way |= is_too_long(address)
        history = self.history()
        self._tell(
            "page.went",
            url=address[:LONGEST_ADDRESS],
            inPlace=in_place,
            canGoBack=history.canGoBack(),
            canGoForward=history.canGoForward(),
        )

    def _went(self, url):
        # A document by itself stays in its site. The engine may say of another that it was given up, and
        # bring it all the same.
        is_own = origin_of(url) == origin_of(self.here)
        in_place = is_own and (self.loading is None or self.committed)
        asked = self.asked_address
        if in_place and asked.hasFragment() and asked.fragment() == url.fragment():
            self.end_asked_load(True)
        self.committed |= self._is_awaited(url) or text_of(url) not in self.overtaken
        self.comes_unsaid = False
        self.process.is_gone = self.process.has_fallen = False
        self.setZoomFactor(self.zoom)  # The engine forgets it with every new site.
        self._tell_address(url, in_place)
        if in_place and url == self.alerts.place:
            self.leaving.let_go()  # The person's way lay in the same document.
        if not in_place:
            self.came_back &= self.comes_back
            self.leaving.end()  # The last one may have asked to stay until now.
            self.leaving.is_held_back = False
            self.view.refuse_dialogs()
            self.answer_at = document_of(url) if self.posts_form else None
            if self.posts_form:
                self.runJavaScript(HOLD_RELOAD, APART)
            self.downloads.begin()
            self.view.gestures.forget()
            self.clipboard.ask()
            self.pulse.begin()
            self.process.bound()

    def _wants_window(self, request):
        """The engine gives it to a page only within this step."""
        by_person, address = self.view.gestures.take(), text_of(request.requestedUrl())
        # The engine takes a page that presses its own links, as if with Ctrl, for the person.
        if self.is_from_outside and (not by_person or is_too_long(address)):
            return
        if address == NO_ADDRESS:
            address = "about:blank"
        made = ask(
            "page.window",
            page=self.number,
            url=address,
            byPerson=by_person,
            behind=request.destination() == BEHIND or not self.view.is_used(),
        )
        if made is not None:
            catch_up(lambda: made in pages)
            page = pages[made]
            # Debian 12's engine ends where the opener writes into a page without settings. The first order
            # to a page makes them, and a reload gives them to the window at once: there it loads nothing.
            page.runJavaScript("")
            request.openIn(page)
            page.triggerAction(Action.Reload)

    def _closes(self):
        """It lets go, or wants to by itself, as a popup may."""
        window = self.view.window()
        if self.leaving.closing:
            self.leaving.end_closing(True)
        elif window is not self.view and self.view is window.page.view:
            window.close()

    def _wants_print(self):
        if self.printing.may_ask():
            self._tell("page.wants-print")

    def _judge_certificate(self, error):
        chain = error.certificateChain()
        certificate = bytes(chain[0].toPem()).decode() if chain else ""
        trusted = ask(
            "session.certificate",
            session=self.session.number,
            host=host_of(error.url()),
            certificate=certificate,
        )
        if trusted:
            error.acceptCertificate()
            return
        error.rejectCertificate()
        url = text_of(error.url())
        self._tell("page.certificate-refused", url=url, text=error.description())

    def javaScriptConsoleMessage(self, _level, message, line, source):
        if not self.is_from_outside:  # A page from outside could hold up the others with it.
            self._tell("page.console", text=message, source=source, line=line)

    def chooseFiles(self, mode, old, accepted):
        """For a page out of sight, or below a card, nobody chooses: see how its view hides."""
        return choose_files(self.view, mode, accepted) if self.view.is_used() else []

    def javaScriptAlert(self, origin, message):
        """Nothing, and no to the next two: every page would stand still. See `alerts`."""

    def javaScriptConfirm(self, origin, message):
        return message == stay_words.word and (ask("page.leave", page=self.number) or self.leaving.hear())

    def javaScriptPrompt(self, origin, message, default):
        if message == self.token:
            text = ask("page.read", page=self.number, origin=origin_of(origin), text=default)
            return text is not None, text or ""
        return False, ""
