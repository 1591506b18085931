"""A page's process: what it may take, how it goes, and what becomes of the page that is left."""

import surroundings
from limits.processes import beginning_of, bound_memory, end_process, give_back_memory, remove_limits
from pages.kept_histories import revive
from qt import QtCore, QtWebEngineCore, soon

WebPage = QtWebEngineCore.QWebEnginePage
State = WebPage.LifecycleState
Termination = WebPage.RenderProcessTerminationStatus

# The code of one that was ended, as most systems have it.
KILLED = 9
REASONS = {
    Termination.NormalTerminationStatus: "clean-exit",
    Termination.KilledTerminationStatus: "killed",
}


class PageProcess(QtCore.QObject):
    def __init__(self, page, tell):
        super().__init__(page)
        self.page = page
        self.tell = tell
        # It was ended, and the engine may not know it yet.
        self.is_ending = False
        # Ended likewise, and no document has come since: the engine may load that in the same process,
        # which lasts a moment longer where a worker of the site has it too.
        self.has_fallen = False
        # It went, and no document has come since: the engine would end where it prints that.
        self.is_gone = False
        # What the engine would load again by itself.
        self.refuses_all = False
        # How it went, until the page is as good as new.
        self.loss = None
        self.had_keyboard = False
        page.renderProcessPidChanged.connect(lambda _: self.bound())
        page.renderProcessTerminated.connect(self._terminated)

    def bound(self):
        """
        Limits the process of an external page before a script runs in it. A new process starts a moment after
        the load has begun.
        """
        page = self.page
        process = page.renderProcessPid()
        if not page.is_from_outside or self.is_shared():
            remove_limits(process)
        elif process > 0:
            bound_memory(process)
            page.session.processes[process] = beginning_of(process)
        elif page.loading is not None:
            soon(self.bound, 1)

    def is_shared(self):
        """
        Returns whether this is an external page in the same process as one of our own pages. This happens if
        very many pages are open. Such a process is never limited, suspended or killed because of the external
        page.
        """
        page = self.page
        return page.is_from_outside and page.renderProcessPid() in page.session.own_processes()

    def end(self):
        if self.is_shared():
            self.fall()
            return
        process = self.page.renderProcessPid()
        self.is_ending |= process > 0
        end_process(process)

    def fall(self):
        """
        Kills the page's process and discards the page, which can load again later. If one of our own pages
        uses the process too, the process keeps running.
        """
        page = self.page
        if not self.is_shared():
            self.end()
        page.setVisible(False)  # Qt refuses to discard a visible page.
        page.setLifecycleState(State.Discarded)
        give_back_memory()
        self._went(Termination.KilledTerminationStatus, KILLED)
        page.loading, self.has_fallen, page.sent_to[True] = None, True, ""

    def _terminated(self, status, code):
        if self.has_fallen and self.page.sent_to[True]:
            soon(self._load_elsewhere)
        else:
            self._went(status, code)
        self.has_fallen = False

    def _load_elsewhere(self):
        self.is_gone = True  # Though the engine has said that the load came to its end.
        address = QtCore.QUrl(self.page.sent_to[True])
        if not revive(self.page, address):
            self.leave_frame()
            self.page.load(address)

    def _went(self, status, code):
        page = self.page
        self.is_ending, self.is_gone = False, True
        page.untold_end.is_due = False
        page.leaving.end()
        page.view.refuse_dialogs()
        page.printing.end()
        page.printing.free()
        page.pulse.end()
        page.sharing.end()
        self.loss = {"reason": REASONS.get(status, "crashed"), "code": code}
        if page.is_from_outside:
            if surroundings.has_readers:
                self._discard()
            self.tell_loss()
        else:
            self.had_keyboard = page.view.has_keyboard()
            QtCore.QTimer.singleShot(0, lambda: page.once_free(self._leave_empty))

    def _discard(self):
        """
        Takes a crashed page out of the accessibility tree. With Qt 6.4 and 6.8, the window host would crash when
        a screen reader asks for the page's place in that tree.
        """
        self.refuses_all = True  # Qt reloads a discarded page as soon as its view is shown.
        self.page.setVisible(False)  # Qt doesn't discard a visible page.
        self.page.setLifecycleState(State.Discarded)

    def _leave_empty(self):
        """See `leave_frame`. One of our own is as good as new before anybody hears how it went."""
        page = self.page
        muted, page.loading = page.isAudioMuted(), None
        self.renew()
        page.triggerAction(WebPage.WebAction.Stop)
        page.setAudioMuted(muted)
        page.show_if_seen()
        if self.had_keyboard:
            page.view.setFocus()
        # Where nothing stood yet, nothing is stopped.
        soon(self.tell_loss, 1000)

    def leave_frame(self):
        """
        Gives a crashed external page a new main frame before it loads another document. Otherwise Qt would
        confuse a later document with the crashed frame, and would not run the scripts that we add to every
        document.
        """
        if (self.is_gone or self.refuses_all) and self.page.is_from_outside:
            self.renew(refuses_all=True)
            self.page.show_if_seen()

    def renew(self, refuses_all=False):
        """
        Makes Qt start a new process for the page and load the page again there. With `refuses_all`, Qt only
        starts the process, because the page refuses to load anything.
        """
        self.refuses_all = refuses_all
        self.page.setVisible(False)  # Qt doesn't discard a visible page.
        self.page.setLifecycleState(State.Discarded)
        self.page.setLifecycleState(State.Active)
        self.refuses_all = False

    def tell_loss(self):
        loss, self.loss = self.loss, None
        if loss:
            self.tell(loss)
