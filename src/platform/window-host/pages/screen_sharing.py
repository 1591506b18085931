"""
A page that wants to show others a screen or a window. Older engines give it the first display, or
nothing; newer ones let the person choose.
"""

from addresses import origin_of
from computer.displays import label_of
from pages.permissions import OF_SCREENS, settle
from pages.scripts import PAGE, run_in_every_document
from qt import QtCore, QtGui, QtWebEngineCore, soon
from wire import tell

Feature = QtWebEngineCore.QWebEnginePage.Feature
# A page may ask in any number of frames at once.
MOST_STEPS = 10

# To newer engines a refusal is a failure, of which a page would tell the person.
REFUSE = """if (globalThis.MediaDevices) {
  const { prototype } = MediaDevices;
  const { getDisplayMedia } = prototype;
  prototype.getDisplayMedia = async function (...options) {
    try {
      return await getDisplayMedia.apply(this, options);
    } catch (error) {
      if (error.name !== 'AbortError') throw error;
      throw new DOMException('Permission denied', 'NotAllowedError');
    }
  };
}"""

# In which the engine waits for an answer, whatever the page. Each ends after those that began later.
steps = []


class Source:
    """What a page could see. `screen`: None for a window."""

    def __init__(self, label, screen, select=None, place=None):
        self.label = label
        self.screen = screen
        self.select = select
        # Others come and go while the person chooses.
        self.place = place and QtCore.QPersistentModelIndex(place)


class Wish:
    """`sources`: by the names under which they are offered. `give` hears one of them, or None."""

    def __init__(self, origin, sources, give):
        self.origin = origin
        self.sources = sources
        self.give = give


def first_display():
    screen = QtGui.QGuiApplication.primaryScreen()
    return {f"screen:{screen.name()}": Source(label_of(screen), screen)}


def sources_of(request):
    screens, windows = request.screensModel(), request.windowsModel()
    known = QtGui.QGuiApplication.screens()
    found = {}
    for row in range(screens.rowCount()):
        place = screens.index(row, 0)
        screen = known[row] if len(known) == screens.rowCount() else None
        label = label_of(screen) if screen else place.data()
        found[f"screen:{row}"] = Source(label, screen, request.selectScreen, place)
    for row in range(windows.rowCount()):
        place = windows.index(row, 0)
        found[f"window:{row}"] = Source(place.data(), None, request.selectWindow, place)
    return found


class ScreenSharing:
    def __init__(self, page):
        self.page = page
        self.request = 0
        # The last one, until it is answered.
        self.wish = None
        # What is just being given, by the origin that may have it: with the computer's sound or without.
        self.given = {}
        page.featurePermissionRequested.connect(self._wants_feature)
        # Came with Qt 6.7.
        self.has_choice = hasattr(page, "desktopMediaRequested")
        if self.has_choice:
            page.desktopMediaRequested.connect(self._wants_source)
            run_in_every_document(page, REFUSE, PAGE, frames=True)

    def _wants_feature(self, origin, feature):
        if feature not in OF_SCREENS:
            return
        if not self.page.session.shares_screens:
            self._refuse(origin, lambda _: settle(self.page, origin, feature, False))
            return
        asking = origin_of(origin)

        def give(source, sound):
            kind = Feature.DesktopAudioVideoCapture if sound else Feature.DesktopVideoCapture
            settle(self.page, origin, kind, source is not None)

        if not self.has_choice:
            # The next comes only when this one is answered, or its frame is gone.
            self._ask(Wish(asking, first_display(), give), OF_SCREENS[feature])
            return
        # Else it is an old way of asking, or a frame from elsewhere.
        source, sound = self.given.pop(asking, (None, False))
        give(source, sound)

    def _wants_source(self, request):
        """
        Wants its answer within this step, while all pages go on. Who asks, and whether to hear the
        computer too, the engine says only of what was chosen.
        """
        if not self.page.session.shares_screens:
            request.cancel()
            self._refuse(self.page.url(), lambda _: None)
            return
        self.end()
        if len(steps) == MOST_STEPS:
            request.cancel()
            return
        origin, answered = origin_of(self.page.url()), QtCore.QEventLoop()

        def give(source, sound):
            if source and source.place.isValid():
                self.given[origin] = source, sound
                source.select(QtCore.QModelIndex(source.place))
                self.given.clear()
            else:
                request.cancel()
            answered.quit()

        self._ask(Wish(origin, sources_of(request), give), sound=True)
        steps.append(self)
        answered.exec()
        steps.remove(self)
        self.end()  # The whole program ends.
        soon(self.page.go_on)

    def _refuse(self, origin, decide):
        """Whatever the main side says: it is asked, so that it can tell the person."""
        self.page.permissions.ask(origin, "display-capture", decide)

    def _ask(self, wish, sound):
        self.wish = wish
        self.request += 1
        tell(
            "page.wants-screen",
            page=self.page.number,
            request=self.request,
            origin=wish.origin,
            gesture=self.page.view.gestures.is_recent(),
            sound=sound,
        )

    def sources(self, request):
        return self.wish.sources if self.wish and request == self.request else {}

    def answer(self, request, source, sound):
        """One that comes too late would be taken for that to a newer wish."""
        if self.wish and request == self.request:
            wish, self.wish = self.wish, None
            wish.give(wish.sources.get(source), sound)

    def end(self):
        """The engine knows itself where a frame of an older one has gone."""
        if self.has_choice:
            self.answer(self.request, None, False)

    def is_in_step(self):
        return self in steps
