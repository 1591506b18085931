"""
A page from outside that asks to stay, as for what was typed in it. The engine holds up every window
until it has the answer. So it hears yes at once, and the page is stopped where it sets out: its way
is known there, nothing of it is lost yet, and the person is asked above it.
"""

import json
import math
import os
import time

from addresses import host_of
from language import texts
from pages.gestures import RECENT_SECONDS
from pages.scripts import APART, PAGE, run_in_every_document
from qt import QtCore, QtWebEngineCore, soon
from questions.above_page import AbovePage, Asker, Button, Buttons
from questions.alerts import open_questions
from questions.labels import Words
from wire import Later

Action = QtWebEngineCore.QWebEnginePage.WebAction
Navigation = QtWebEngineCore.QWebEngineNavigationRequest.NavigationType

# A page is led there to hear whether it would stay, and never gets there. After an address of no site, newer
# engines run none of our scripts in what the page shows next.
NOWHERE = QtCore.QUrl("https://nowhere.invalid/")
# The answer to a form goes there where it loads itself anew: the engine would send the form once more, and
# ask nobody.
AGAIN = QtCore.QUrl("https://nowhere.invalid/again")
HOLD_RELOAD = f"""{{
  const here = () => location.href.split('#')[0];
  const answer = here();
  navigation.addEventListener('navigate', event => {{
    if (event.navigationType !== 'reload' || here() !== answer) return;
    event.preventDefault();
    location.assign('{AGAIN.toString()}');
  }}, true);
}}"""
# One that says nothing for so long cannot hold whoever closes it.
SILENT_SECONDS = 3
AGAIN_MS = 1000

# What the person is asked, and how they go on or stay.
LEAVING = ("stay", "leave", "stayHere")
SENDING = ("sendsAgain", "sendAgain", "sendNothing")

# The engine does not tell what a form sends. The page's own script has done its part by then, and
# might refuse to do it twice.
KEEP_FORM = """{
  let form, button;
  addEventListener('submit', event => { button = event.submitter; }, true);
  addEventListener('formdata', event => { form = event.target; }, true);
  globalThis.sendForm = () => {
    const alone = event => event.stopImmediatePropagation();
    addEventListener('submit', alone, { capture: true, once: true });
    const { noValidate } = form;
    form.noValidate = true;
    HTMLFormElement.prototype.requestSubmit.call(form, button?.form === form ? button : null);
    form.noValidate = noValidate;
  };
}"""

# Many pages say no more than that, which this engine does not take for a wish yet.
HEAR_WISH = """{
  const { prototype } = BeforeUnloadEvent;
  const { preventDefault } = prototype;
  prototype.preventDefault = function () {
    preventDefault.call(this);
    this.returnValue ||= 'stay';
  };
}"""

# The engine asks nobody for a page in which the person has done nothing since it was loaded, though
# it may have come back with what they typed before.
KEEP_WISH = """{
  let last;
  globalThis.hearWish = () => addEventListener('beforeunload', event => { last = event; });
  globalThis.wouldStay = () => !!last && (last.defaultPrevented || last.returnValue !== '');
}"""

# The engine lets a page that was just used go by itself, in place of the person who leaves it. What
# they click there goes on: the page hears of that while the event is on its way.
HOLD_BACK = """{
  globalThis.letGo?.();
  let click;
  const hear = event => { click = event; };
  const isClicked = () => click?.isTrusted && click.eventPhase !== Event.NONE;
  const refuse = event => {
    const isHarmless = event.userInitiated || event.destination.sameDocument;
    if (!isHarmless && !isClicked()) event.preventDefault();
  };
  addEventListener('click', hear, true);
  navigation.addEventListener('navigate', refuse, true);
  globalThis.letGo = () => {
    removeEventListener('click', hear, true);
    navigation.removeEventListener('navigate', refuse, true);
  };
}"""
# Of these the engine tells no listener in time, and only the page's own world has its `history`.
HOLD_HISTORY = """for (const way of ['back', 'forward', 'go']) {
  history[way] = (...to) => {
    const { event } = window;
    if (event?.type === 'click' && event.isTrusted) History.prototype[way].apply(history, to);
  };
}"""
# Where the person's way leads to a file or nowhere, the page stays, and may go again.
LET_GO = "globalThis.letGo?.()"
LET_HISTORY_GO = "for (const way of ['back', 'forward', 'go']) delete history[way]"


class StayWords(QtCore.QTranslator):
    """
    A wish to stay comes like a `confirm`, in English words of the engine's that a page may use too. In
    place of them it has a word that no page knows.
    """

    ENGLISH = "Are you sure you want to leave this page? Changes that you made may not be saved."

    def __init__(self):
        super().__init__()
        self.word = os.urandom(16).hex()

    def translate(self, _context, english, *_):
        return self.word if english == self.ENGLISH else None


stay_words = StayWords()


def prepare(page):
    run_in_every_document(page, KEEP_FORM, APART)
    run_in_every_document(page, KEEP_WISH, APART)
    run_in_every_document(page, HEAR_WISH, PAGE, frames=True)


class Closing:
    """Whoever wants to close the page waits for `later`."""

    def __init__(self, is_led, asks_person):
        self.later = Later()
        # On the way to nowhere; else the engine closes it.
        self.is_led = is_led
        self.asks_person = asks_person


class PageLeaving(Asker):
    def __init__(self, page):
        super().__init__(page)
        # Does again what the main side last sent the page away with.
        self.way = None
        # So often it has asked to stay, and sets out next: it may go by itself while it is sent.
        self.objections = 0
        # The person leaves all the same.
        self.is_free = False
        # By this way, which is not the page's own, until they are there.
        self.persons_way = None
        self.is_held_back = False
        self.looks = QtCore.QTimer(page, interval=RECENT_SECONDS * 1000)
        self.looks.timeout.connect(self.look_for_way)
        self.left_at = self.answered_at = -math.inf
        self.closing = None
        # It came back with what the person had typed, and only `wouldStay` tells its wish.
        self.has_typed = False

    def send(self, go):
        """Sends the page elsewhere."""
        self.let_go_on()
        pulse = self.page.pulse
        if pulse.is_silent() and self.page.is_from_outside:
            self.page.process.fall()
        pulse.hurry()
        self.way, self.is_free = go, False
        self.hold_back()
        go()

    def end(self):
        """It goes, or has gone."""
        self.end_question()
        self.end_closing(True)
        self.way, self.objections, self.has_typed = None, 0, False

    def hear_typed(self, has_typed):
        self.has_typed = has_typed is True

    def ask_to_close(self, must_answer):
        later = self.begin_closing(Closing(is_led=False, asks_person=False))
        if not must_answer:
            QtCore.QTimer.singleShot(SILENT_SECONDS * 1000, lambda: later.answer(True))
        self.page.triggerAction(Action.RequestClose)
        return later

    def let_go_on(self):
        """While it waits for an answer, it could not even ask to stay."""
        for question in open_questions(self.page.view):
            question.refuse()

    def ask_to_leave(self, unattended):
        self.let_go_on()
        later = self.begin_closing(Closing(is_led=True, asks_person=not unattended))
        if self.page.pulse.is_silent() or self.page.is_leaving_document():
            later.answer(True)
            return later
        silent = lambda: self.question is None and later.answer(True)
        QtCore.QTimer.singleShot(SILENT_SECONDS * 1000, silent)
        # The engine lets go of one that has no time just now, whatever was typed in it.
        lead = lambda: later.has_ended() or self.page.load(NOWHERE)
        self.page.runJavaScript("0", APART, lambda _: self.page.once_free(lead))
        return later

    def begin_closing(self, closing):
        self.end_closing(False)
        self.closing = closing
        return closing.later

    def end_closing(self, may_close):
        if self.closing:
            self.closing.later.answer(may_close)
            self.closing = None

    def hear(self):
        """It asks to stay; true: it may set out."""
        if self.closing and not self.closing.is_led:
            self.end_closing(False)
            return False
        if self.page.is_from_outside:
            self.objections += 1
        return self.page.is_from_outside

    def may_set_out(self, request, is_own, may_go):
        """`is_own`: the main side sends it."""
        is_redirect = request.navigationType() == Navigation.RedirectNavigation
        if is_redirect and self.page.is_leaving_document():
            return may_go  # The server sends it on, and no page was asked.
        objects, is_free = self.objections > 0, self.is_free
        self.objections = max(0, self.objections - 1)
        if not may_go:
            return False
        if request.isMainFrame() and not is_own:
            if self.is_on_persons_way(objects):
                # The page had set out before it was held back.
                self.is_free = True
                soon(self.go_on)
                return False
            self.persons_way = None
        if objects or request.isMainFrame():
            self.is_free = False
        objects = objects and not is_free
        if request.url() == NOWHERE and self.closing:
            if objects:
                self.object_to_closing()
            else:
                self.hear_kept_wish(self.closing)
            return False
        if self.has_typed and self.way and is_own and not objects and not is_free:
            self.hear_kept_wish_on_way(self.way)
            return False
        if not objects:
            return True
        if request.isMainFrame() and self.page.asked_load is not None:
            # One that goes by itself all the time may be sooner than the person, whose way it is.
            is_own = True
            self.page.end_asked_load(False)
        # One that goes by itself, again and again, asks once, and in nobody's place.
        is_new = self.question is None and self.page.view.gestures.last > self.answered_at
        if is_own or is_new:
            self.ask((is_own and self.way) or self.way_of(request), is_own)
        return False

    def is_on_persons_way(self, objects):
        """Unless they have turned to the page again. One that has just come never objects."""
        is_under_way = self.is_free or (objects and self.page.is_leaving_document())
        has_turned = self.page.view.gestures.last > self.left_at
        return self.persons_way is not None and is_under_way and not has_turned

    def hear_kept_wish(self, closing):
        def hear(would_stay):
            if self.closing is closing:
                self.object_to_closing() if would_stay else self.end_closing(True)

        self.page.runJavaScript("wouldStay()", APART, hear)

    def hear_kept_wish_on_way(self, way):
        def hear(would_stay):
            if self.way is way:
                self.ask(way, is_own=True) if would_stay else self.go_until_begun(way)

        self.page.runJavaScript("wouldStay()", APART, hear)

    def go_until_begun(self, way):
        """While the engine still ends the one that was stopped, the same way may lead nowhere."""
        if self.way is way:
            self.leave(way, is_own=True)
            QtCore.QTimer.singleShot(AGAIN_MS, lambda: self.go_until_begun(way))

    def object_to_closing(self):
        if self.closing.asks_person:
            self.ask(None, is_own=True)
        else:
            self.end_closing(False)

    def ask(self, way, is_own):
        """Without a `way` the page is to be closed."""
        self.open_question(LEAVING, lambda: self.leave(way, is_own), is_own)

    def ask_to_send(self, way, is_own=True):
        """By this `way` the page is loaded anew, and what a form has sent is sent once more."""

        def send():
            self.end_question()
            self.send(way)  # It may still ask to stay.

        self.open_question(SENDING, send, is_own)

    def hear_reload(self):
        """By the page itself, which asks once, and in nobody's place."""
        page = self.page
        self.objections = max(0, self.objections - 1)

        def reload():
            page.own_move = page.url()
            page.triggerAction(Action.Reload)

        is_new = self.question is None and page.view.gestures.last >= self.answered_at
        if is_new and page.answers_form():
            self.ask_to_send(reload, is_own=False)

    def open_question(self, words, go_on, is_own):
        self.end_question()
        self.page.view.refuse_dialogs()  # Any of them would cover it.
        self.question = LeavingQuestion(self.page, words, go_on)
        if is_own:  # Whoever sends the page away waits for it, wherever they did that.
            self.question.first.setFocus()

    def way_of(self, request):
        """The page goes by itself, and no further than it may."""
        url, kind = request.url(), request.navigationType()
        if not request.isMainFrame():
            return lambda: None  # Only the frame itself can go there again.
        if kind == Navigation.FormSubmittedNavigation:
            return lambda: self.page.runJavaScript("sendForm()", APART)
        history = self.page.history()
        for item in (history.backItem(), history.forwardItem()):
            if kind == Navigation.BackForwardNavigation and item.url() == url:
                return lambda: history.goToItem(item)
        go = "reload()" if url == self.page.url() else f"assign({json.dumps(url.toString())})"
        return lambda: self.page.runJavaScript(f"location.{go}", APART)

    def leave(self, way, is_own):
        self.end_question()
        self.end_closing(True)
        if way:
            self.is_free, self.persons_way = True, way if is_own else None
            self.left_at = time.monotonic()
            self.hold_back() if is_own else self.let_go()
            way()

    def hold_back(self):
        """From going by itself, until the person is where they want to go."""
        page = self.page
        if page.is_from_outside and not page.process.is_gone and not page.url().isEmpty():
            self.is_held_back = True
            page.runJavaScript(HOLD_BACK, APART)
            page.runJavaScript(HOLD_HISTORY, PAGE)
            self.looks.start()

    def look_for_way(self):
        """Nothing tells of one that never began, nor of every step inside the same document."""
        if not self.page.is_leaving_document():
            self.let_go()
        if not self.is_held_back:
            self.looks.stop()

    def let_go(self):
        """The person's way has ended, and led to no other page. Nor are they asked about it just now."""
        if self.is_held_back and self.question is None:
            self.is_held_back = False
            self.page.runJavaScript(LET_GO, APART)
            self.page.runJavaScript(LET_HISTORY_GO, PAGE)

    def go_on(self):
        if self.is_free and self.persons_way:
            self.persons_way()

    def stay(self):
        self.end_question()
        self.let_go()
        self.end_closing(False)
        self.way = None
        self.answered_at = time.monotonic()


class LeavingQuestion(AbovePage):
    def __init__(self, page, words, go_on):
        super().__init__(page.view, refuse=page.leaving.stay)
        text, yes, no = [texts[word] for word in words]
        buttons = Buttons(Button.Yes | Button.No)
        buttons.accepted.connect(go_on)
        buttons.button(Button.Yes).setText(yes)
        buttons.button(Button.No).setText(no)
        question = Words(text)
        self.ask(host_of(page.url()), [question], buttons, buttons.button(Button.No))

    def eventFilter(self, view, event):
        """Whoever turns to something else stays: nobody would find the question any more."""
        if event.type() == QtCore.QEvent.Type.Hide and not event.spontaneous():
            self.refuse()
        return super().eventFilter(view, event)
