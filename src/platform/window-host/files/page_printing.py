"""
A page on its way to paper. The engine ends, and all windows with it, where a page goes, away or
elsewhere, that was told to print and has not begun to: until then all that would send it waits. One
from outside hears before that that it is printed, and once it has done what it does for that it stands
still until it has begun, so that nothing of its own can end it in between.
"""

from limits.allowances import Allowance
from pages.scripts import APART, PAGE, run_in_every_document
from qt import QtWebEngineCore

State = QtWebEngineCore.QWebEnginePage.LifecycleState

# The engine tells it once more, in the midst of it.
HEAR_ONCE = """addEventListener('beforeprint', event => {
  if (event.isTrusted) event.stopImmediatePropagation();
}, true);"""
TELL = """{
  const tell = frame => {
    try {
      frame.dispatchEvent(new Event('beforeprint'));
    } catch {
      return; // Of another site.
    }
    for (let at = 0; at < frame.length; at += 1) tell(frame[at]);
  };
  tell(window);
  globalThis.played = [...document.querySelectorAll('audio, video')].filter(one => !one.paused);
}"""
# Newer engines let a page that stands still answer among its own scripts only.
KNOCK = "0"
# What plays stops for good where its page stands still.
PLAY_ON = "for (const one of played) one.play().catch(() => {});"


def prepare(page):
    run_in_every_document(page, HEAR_ONCE, APART, frames=True)


class PagePrinting:
    def __init__(self, page):
        self.page = page
        # The answer to whoever prints it.
        self.later = None
        # Until it has begun, nothing may send it.
        self.is_beginning = False
        # Before that it only gets ready.
        self.is_told = False
        # By itself: whoever cancels would see the same dialog again and again.
        self.own_wishes = Allowance(at_once=2, a_second=0.02)

    def may_ask(self):
        """The page wants to be printed."""
        view = self.page.view
        is_free = view.is_used() and not self.is_under_way()
        return is_free and (view.gestures.is_recent() or self.own_wishes.suffices())

    def can_begin(self):
        page, process = self.page, self.page.process
        is_there = page in page.session.pages and not process.is_ending and not process.is_gone
        return is_there and not page.is_leaving_document()

    def is_under_way(self):
        return self.later is not None and not self.later.has_ended()

    def holds_page(self):
        return self.is_under_way() and self.is_beginning

    def give_way(self):
        """One that only gets ready, which may take it for ever, can also be kept from printing."""
        if self.is_beginning and not self.is_told:
            self.free()

    def once_still(self, begin):
        """`begin` answers whether it has had the page printed, which may have gone all the same."""

        def stand_still(_):
            if self.is_beginning:
                self.stand_still(True)
                self.page.runJavaScript(KNOCK, PAGE, print_still)
            else:
                begin()

        def print_still(_):
            if not begin():
                self.free()

        self.is_beginning = True
        self.page.runJavaScript(TELL, APART, stand_still)

    def hold(self):
        """Once the engine is told to print. A page has begun when it answers what it is asked next."""
        self.is_beginning = self.is_told = True
        self.page.runJavaScript(KNOCK, PAGE, self.free)

    def free(self, _=None):
        self.stand_still(False)
        self.is_beginning = self.is_told = False
        self.page.go_on()

    def stand_still(self, on):
        """Nothing moves in it, and its scripts do not run."""
        if on:
            self.page.setVisible(False)  # Else the engine goes on with it.
            self.page.setLifecycleState(State.Frozen)
        elif self.page.lifecycleState() == State.Frozen:
            self.page.setLifecycleState(State.Active)
            self.page.show_if_seen()
            self.page.runJavaScript(PLAY_ON, APART)

    def end(self):
        if self.later is not None:
            self.later.refuse("failed", "the page has gone")
