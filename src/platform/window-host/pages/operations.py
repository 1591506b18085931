"""What the main side does with pages."""

import functools

import surroundings
from addresses import text_of
from files import page_printing
from limits import flood_guard, renderers
from limits.processes import give_back_memory
from pages import fields, kept_histories, lasting_histories
from pages.kept_histories import keep, resume, revive
from pages.page import Action, Page, Setting, pages
from pages.scripts import APART, PAGE
from pages.starter import know_starter_of
from qt import QtCore, QtGui, QtWebEngineCore
from questions import leaving
from sessions.session import sessions
from windows.full_screen import FullScreen
from wire import Later, operation, tell

INVALID_ADDRESS = -300


def destroy_page(page):
    del pages[page.number]
    page.leaving.end()
    page.printing.end()
    page.downloads.end(False)
    page.view.hide()
    page.session.pages.discard(page)
    page.session.going.add(page)
    if page.is_held() or page.view.lists.is_opening():
        page.view.setParent(None)  # Its window does not wait.
    page.once_free(lambda: delete_page(page), waits=False)


def delete_page(page, attempts=100):
    """
    Deletes a page and its view. If the page has just asked for a list or calendar, waits up to a second until
    Qt has opened it. Otherwise the window host would crash, and all windows would close.
    """
    if attempts > 0 and page.view.lists.is_opening():
        QtCore.QTimer.singleShot(10, lambda: delete_page(page, attempts - 1))
        return
    page.session.going.discard(page)
    # The page first: a view that goes before it would take it along.
    page.deleteLater()
    page.view.deleteLater()
    give_back_memory()


@operation("page.create")
def create(page, session, scripts, token, background, mediaNeedsGesture):
    made = pages[page] = Page(page, sessions[session], token)
    made.settings().setAttribute(Setting.PlaybackRequiresUserGesture, mediaNeedsGesture)
    if surroundings.has_readers and hasattr(QtGui, "QAccessible"):
        # Newer engines hear of a screen reader only when it comes, and it was there before them.
        QtGui.QAccessible.setActive(True)
    made.setBackgroundColor(QtGui.QColor(background))
    made.loadFinished.connect(lambda _: know_starter_of(made))
    made.navigationRequested.connect(lambda _: renderers.watch())
    # The only one that the engine has shows PDF files.
    made.settings().setAttribute(Setting.PluginsEnabled, True)
    FullScreen(made)
    if scripts:
        made.bridge.open(scripts)
    else:
        made.alerts.begin()
        leaving.prepare(made)
        fields.prepare(made)
        kept_histories.prepare(made)
        page_printing.prepare(made)
        flood_guard.watch()
        # It may open a window for what the person does, but none by itself.
        made.settings().setAttribute(Setting.JavascriptCanOpenWindows, False)


@operation("page.load")
def load(page, load, url, headers, resumes=None, typed=None):
    address = QtCore.QUrl(url)
    if not address.isValid():
        tell("page.failed", page=page, code=INVALID_ADDRESS, url=url)
        return
    request = QtWebEngineCore.QWebEngineHttpRequest(address)
    for name, value in headers.items():
        request.setHeader(name.encode(), value.encode())
    entry = pages[page]
    if typed:
        lasting_histories.take_up(entry, resumes, typed)
    if address.scheme() != "file":
        entry.session.greet()

    def go():
        entry.alerts.leave(address if address.hasFragment() else None)
        if not revive(entry, address):
            entry.process.leave_frame()
            entry.load(request)

    def begin():
        entry.asked_load, entry.asked_address = load, address
        if resumes is None or not resume(entry, resumes, url):
            entry.leaving.send(go)

    entry.once_free(begin)


@operation("page.go")
def go(page, to):
    entry = pages[page]
    if to == "stop":
        entry.once_free(lambda: stop(entry))
    else:
        entry.once_free(lambda: entry.leaving.send(way_to(entry, to)))


def stop(entry):
    entry.triggerAction(Action.Stop)
    entry.end_asked_load(False)


def way_to(entry, to, sends_again=False):
    """
    It is gone again when the page has asked to stay, and the engine counts by then from where it was to
    lead: so the first look holds. The engine ends where it is sent to a place that there is not.
    """
    history = entry.history()
    items = {"back": history.backItem, "forward": history.forwardItem}
    look = functools.cache(items.get(to, history.currentItem))

    def move():
        item = look()
        entry.alerts.leave(item.url())
        if to == "reload" and revive(entry, item.url()):
            return
        if to not in items and entry.answers_form() and not sends_again:
            entry.leaving.ask_to_send(way_to(entry, to, sends_again=True))
            return
        entry.process.leave_frame()
        if to not in items:
            entry.own_move = entry.url()
            entry.triggerAction(Action.Reload if to == "reload" else Action.ReloadAndBypassCache)
        elif item.isValid():
            entry.own_move = item.url()
            history.goToItem(item)

    return move


@operation("page.download")
def download(page, url):
    entry, address = pages[page], QtCore.QUrl(url)
    entry.downloads.free += 1
    entry.session.files.note(text_of(address), text_of(entry.url()))
    entry.download(address)


@operation("page.say")
def say(page, text):
    pages[page].bridge.said.emit(text)


@operation("page.run")
def run(page, script, apart=False):
    later = Later(seconds=30)
    answer = lambda value: later.answer(value if isinstance(value, str) else None)
    pages[page].runJavaScript(script, APART if apart else PAGE, answer)
    return later


@operation("page.set")
def set_page(page, zoom=None, muted=None, throttled=None, asksKeys=None):
    entry = pages[page]
    if zoom is not None:
        entry.zoom = zoom
        entry.setZoomFactor(zoom)
    if muted is not None:
        entry.setAudioMuted(muted)
    if throttled is not None:
        entry.view.throttle(throttled)
    if asksKeys is not None:
        entry.view.ask_keys(asksKeys)


@operation("page.correct")
def correct(page, word):
    pages[page].replaceMisspelledWord(word)


@operation("page.focus")
def focus(page, pressed):
    pages[page].view.take_keyboard(pressed)


@operation("page.focus-unless-used")
def focus_unless_used(page, pressed, lastInput):
    """
    Gives the view the keyboard focus, unless the user has clicked or pressed a key in the page around the view
    since `lastInput`. Returns the time of the last such input then, otherwise None.
    """
    view = pages[page].view
    around = view.window().page.view.gestures
    if not around.has_none() and around.last != lastInput:
        return around.last
    view.take_keyboard(pressed)
    return None


@operation("page.end-process")
def end_process(page):
    entry = pages[page]
    entry.once_free(entry.process.end, waits=False)


@operation("page.permit")
def permit(page, request, granted):
    pages[page].permissions.answer(request, granted)


@operation("page.share-screen")
def share_screen(page, request, screen, sound):
    pages[page].sharing.answer(request, screen, sound)


@operation("page.ask-to-close")
def ask_to_close(page, mustAnswer):
    return pages[page].leaving.ask_to_close(mustAnswer)


@operation("page.ask-to-leave")
def ask_to_leave(page, unattended):
    return pages[page].leaving.ask_to_leave(unattended)


@operation("page.note-fields")
def note_fields(page):
    kept_histories.note_fields(pages[page])


@operation("page.typed")
def tell_typed(page, name):
    later = Later(seconds=2)
    lasting_histories.tell(pages[page], name, later.answer)
    return later


@operation("page.destroy")
def destroy(page, keptAs=None):
    if keptAs is not None:
        keep(pages[page], keptAs)
    destroy_page(pages[page])
