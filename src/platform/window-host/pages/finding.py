"""Finding a text in a page."""

from pages.page import Action, WebPage, pages
from pages.scripts import APART
from wire import operation, tell

Flag = WebPage.FindFlag
# What was found last has the focus by then, where it can have it.
ACTIVATE = "if (document.activeElement !== document.body) document.activeElement.click()"


@operation("page.find")
def find(page, search, text, forward, matchCase):
    entry = pages[page]
    if entry.search is not None and entry.search[1] != matchCase:
        entry.findText("")  # Else the same text would go on as it began.
    entry.search = search, matchCase

    def found(result):
        # One that another has overtaken finds nothing, whatever is there.
        if entry.search == (search, matchCase):
            active, matches = result.activeMatch(), result.numberOfMatches()
            tell("page.found", page=page, search=search, active=active, matches=matches)

    flags = Flag(0)
    if not forward:
        flags |= Flag.FindBackward
    if matchCase:
        flags |= Flag.FindCaseSensitively
    entry.findText(text, flags, found)


@operation("page.end-find")
def end_find(page, then):
    entry = pages[page]
    entry.search = None
    entry.findText("")
    if then == "clear":
        entry.triggerAction(Action.Unselect)
    elif then == "activate":
        entry.runJavaScript(ACTIVATE, APART)
