"""
The engine draws all pages in one row, within this process. So one whose pictures take it seconds holds
up all that is seen, though every script still answers. Such a page rests, and nobody wakes it: it
counts as one that hangs, which the person may have loaded anew.
"""

import math
import time

from limits.processes import beginning_of, end_same_process, let_go_on, let_rest
from pages.page import pages
from pages.scripts import APART
from pages.visibility import is_on_screen
from sessions.session import own_processes

LOOK_SECONDS = 0.25
# Of work meanwhile, or nothing is drawn that could hold up anybody.
LEAST_SECONDS = 0.05
# Of this process's work beside its windows, so that a busy or sleeping computer is not blamed on a page:
# a picture may take so long, and all of them so much longer. Some of that is forgiven with every second.
PICTURE_SECONDS = 1
MOST_SECONDS = 2
FORGIVEN_SHARE = 0.1
# Whoever rests may have left a picture of so long.
MOST_AFTER_REST = 30
# An answer that has not come by then went with the page that was asked.
LOST_SECONDS = 10
# How many pictures the page has had. The second turn comes only when the engine has taken the first.
PICTURES = """{
  const turn = globalThis.turn ??= { pictures: 0, waits: false };
  if (!turn.waits) {
    turn.waits = true;
    requestAnimationFrame(() => requestAnimationFrame(() => {
      turn.pictures += 1;
      turn.waits = false;
    }));
  }
  turn.pictures;
}"""


class Drawing:
    def __init__(self):
        self.looked_at = self.worked = 0
        # Of a page of our own, which is asked for its pictures; and how many it had.
        self.asked_at = -math.inf
        self.last = None
        # What was worked since then.
        self.waited = 0
        self.late = 0
        self.most = MOST_SECONDS
        # The processes that rest, with their beginnings.
        self.resting = {}

    def look(self):
        """
        Checks whether the app's own pages are still drawn. Called continually while external pages are open.
        """
        now = time.monotonic()
        passed = now - self.looked_at
        if passed < LOOK_SECONDS:
            return
        worked = time.process_time() - time.thread_time()
        step, self.worked = min(worked - self.worked, LOOK_SECONDS), worked
        self.looked_at = now
        self.late = max(0, self.late - FORGIVEN_SHARE * passed)
        for process in self.resting.keys() & own_processes():
            let_go_on(process)  # One of our own pages has been loaded in it since.
            del self.resting[process]
        self._end(self.resting.keys() - {page.renderProcessPid() for page in pages.values()})
        is_asking = now - self.asked_at < LOST_SECONDS
        if is_asking or (self.waited == 0 and step < LEAST_SECONDS):
            return
        own = next((page for page in pages.values() if not page.is_from_outside and is_seen(page)), None)
        if own is None:
            self.last, self.waited = None, 0
            return
        self.asked_at = now
        own.runJavaScript(PICTURES, APART, lambda count: self._hear((own.number, count), step))

    def end(self):
        self._end(list(self.resting))
        self.late, self.most = 0, MOST_SECONDS

    def _end(self, processes):
        """Their pages have gone, but at rest they would stay."""
        for process in processes:
            end_same_process(process, self.resting.pop(process))

    def _hear(self, pictures, step):
        self.asked_at = -math.inf
        if pictures != self.last:
            self.last, self.waited, self.most = pictures, 0, MOST_SECONDS
            return
        self.waited += step
        if self.waited > PICTURE_SECONDS:
            self.late += step
        if self.late > self.most:
            self.late, self.most = 0, MOST_AFTER_REST
            self._relieve()

    def _relieve(self):
        """
        Suspends the process of the visible external page that was opened last. If one of our own pages uses
        the process too, only the external page is closed.
        """
        for page in reversed(pages.values()):
            process = page.renderProcessPid()
            is_drawn = page.is_from_outside and is_seen(page) and process not in self.resting
            if is_drawn and page.process.is_shared():
                page.once_free(page.process.fall, waits=False)
                return
            if is_drawn and let_rest(process):
                self.resting[process] = beginning_of(process)
                page.pulse.give_up()
                page.setVisible(False)
                return
        for page in list(pages.values()):
            if page.renderProcessPid() in self.resting:
                page.once_free(page.process.fall, waits=False)


def is_seen(page):
    return page.isVisible() and is_on_screen(page.view)
