"""Which page may use the clipboard."""

from functools import partial

from addresses import origin_of
from qt import QtWebEngineCore

Setting = QtWebEngineCore.QWebEngineSettings.WebAttribute
SETTINGS = {
    "clipboard-sanitized-write": Setting.JavascriptCanAccessClipboard,
    "clipboard-read": Setting.JavascriptCanPaste,
}


class PageClipboard:
    """The engine opens it to a page with all its frames, so a foreign frame closes it to them all."""

    def __init__(self, page):
        self.page = page
        self.loads = 0
        self.has_foreign_frame = False

    def follow(self, url, main):
        """A frame of the page goes to this address."""
        if main:
            self.loads += 1
            self.has_foreign_frame = False
        # The page itself makes what these two schemes show.
        if url.scheme() in ("about", "blob") or origin_of(url) == origin_of(self.page.url()):
            return
        self.has_foreign_frame = not main
        for setting in SETTINGS.values():
            self.page.settings().setAttribute(setting, False)

    def ask(self):
        """The engine asks nobody by itself, so this is asked once for every page that has come."""
        loads = self.loads

        def decide(setting, granted):
            is_open = granted and loads == self.loads and not self.has_foreign_frame
            self.page.settings().setAttribute(setting, is_open)

        for permission, setting in SETTINGS.items():
            self.page.permissions.ask(self.page.url(), permission, partial(decide, setting))
