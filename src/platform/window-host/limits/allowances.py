"""
How much a page from outside may want of the window host. All windows live in its one thread: what a
page makes long or many would hold them up, and whatever the page's own scripts promise, it can undo.
"""

import time

# Of what a page has the person read.
MOST_LETTERS = 1000
# Of what the person has marked in it, and may have read aloud.
MOST_SELECTED = 100_000
# No longer one lets any site load; see the main side's site filter.
LONGEST_ADDRESS = 16_384
MOST_KNOWN = 100
# Of the disk for one site: more than those for mail, films or pictures keep.
MOST_STORED = 10 * 2**30


class Allowance:
    """So many at once for each who asks, and so many more with every second."""

    def __init__(self, at_once, a_second):
        self.at_once = at_once
        self.a_second = a_second
        # What is left of it and since when; who asked last stands last.
        self.left = {}

    def suffices(self, who=None):
        now = time.monotonic()
        left, since = self.left.pop(who, (self.at_once, now))
        left = min(self.at_once, left + (now - since) * self.a_second)
        self.left[who] = max(0, left - 1), now
        if len(self.left) > MOST_KNOWN:
            del self.left[next(iter(self.left))]
        return left >= 1


def is_too_long(address):
    """Of the place in the page no site hears, but the workspace shows it with the rest."""
    return len(address.partition("#")[0]) > LONGEST_ADDRESS or len(address) > 2 * LONGEST_ADDRESS
