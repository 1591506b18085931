"""The files that pages of a session download: which page wants each, and whether it may come."""

from addresses import host_of, origin_of, text_of
from limits.allowances import MOST_KNOWN, Allowance
from qt import QtCore


class WantedFiles:
    def __init__(self, session):
        self.session = session
        # Whatever the person lets one of its pages do.
        self.allowance = Allowance(at_once=100, a_second=1)
        # In which documents the addresses were wanted that a frame, or nobody, shows.
        self.documents = {}

    def may_come(self, page, site):
        """None: once the person has said so."""
        if not self.session.is_for_outside():
            return True
        if not self.allowance.suffices(page and page.number):
            return False
        if page is None:
            # Nobody could be asked in the right name.
            used = self.page_in_use()
            return used is not None and used.downloads.is_asked()
        return page.downloads.may_come(site)

    def note(self, address, document):
        self.documents.pop(address, None)
        self.documents[address] = document
        if len(self.documents) > MOST_KNOWN:
            del self.documents[next(iter(self.documents))]

    def page_behind(self, url):
        """
        Which of its pages wants that file; None: nobody knows. Never ask the engine's own request:
        the engine ends where the frame that wanted it is gone.
        """
        address, pages = text_of(url), self.session.pages
        if len(pages) == 1 or self.session.requests is None:
            return self.page_in_use()
        if url.scheme() == "blob":
            origin = origin_of(QtCore.QUrl(url.path()))
            wanting = [page for page in pages if origin_of(page.url()) == origin]
        else:
            document = self.documents.get(address)
            wanting = [
                page for page in pages if text_of(page.url()) == document or page.sent_to[True] == address
            ]
        # Two may show the same: it is rather one that has a file to come.
        return last_used([page for page in wanting if page.downloads.free > 0] or wanting)

    def site_behind(self, url, page):
        """In whose name the person is asked: by the time that a file comes, the page may show another."""
        if url.scheme() == "data":
            return host_of(page.url())
        known = url.path() if url.scheme() == "blob" else self.documents.get(text_of(url), "")
        return host_of(QtCore.QUrl(known)) or host_of(url)

    def page_in_use(self):
        return last_used(self.session.pages)


def last_used(pages):
    """Where the person last did something, else the newest; None: there is none."""
    return max(pages, key=lambda page: (page.view.gestures.last, page.number), default=None)
