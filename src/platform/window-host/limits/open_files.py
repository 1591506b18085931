"""
The open files of pages, which are memory that all programs share: see `MOST_FILES`. Beside what a page has
yet to read, older engines keep one for each script, until they collect its garbage. At the bound of its
process a page stops for good, without a word, and several pages could fill that memory all the same.
"""

from limits.processes import files_of, most_files
from pages.scripts import APART

# What a page needs for itself, whatever it loads.
OWN_FILES = 100
# They are counted at every tenth call.
CALLS = 10
# The engine closes them a moment after it has collected, later on a busy computer.
MOST_COUNTS = 10
# So much at once that it collects before it goes on.
COLLECT = """try {
  for (let times = 0; times < 40; times += 1) new ArrayBuffer(5e7);
} catch {}"""


class OpenFiles:
    """Those of all pages from outside together."""

    def __init__(self):
        self.calls = 0
        # The fewest since the engine last collected.
        self.fewest = 0
        # How often there were too many, one time after the other.
        self.counts = 0

    def greediest(self, pages):
        """The page that has to go, as it holds the most of too many; mostly none."""
        self.calls += 1
        if self.calls % CALLS != 0:
            return None
        # Several pages may share one.
        processes = {page.renderProcessPid(): page for page in pages}
        held = {page: files_of(process) - OWN_FILES for process, page in processes.items()}
        held = {page: files for page, files in held.items() if files > 0}
        files = sum(held.values())
        self.fewest = min(self.fewest, files)
        if files - self.fewest > most_files() / 8:
            self.fewest = files
            for page in held:
                page.runJavaScript(COLLECT, APART)
        self.counts = self.counts + 1 if files > most_files() * 3 / 4 else 0
        return max(held, key=held.get) if self.counts > MOST_COUNTS else None
