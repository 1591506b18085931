"""A page that wants to show the screen to others: the engine gives it the first display, or nothing."""

from addresses import origin_of
from qt import QtGui, QtWebEngineCore
from wire import tell

Feature = QtWebEngineCore.QWebEnginePage.Feature
Policy = QtWebEngineCore.QWebEnginePage.PermissionPolicy

# With the computer's sound, or without it.
FEATURES = {Feature.DesktopAudioVideoCapture: True, Feature.DesktopVideoCapture: False}


def first_display():
    """With the name under which it is offered."""
    screen = QtGui.QGuiApplication.primaryScreen()
    return screen, f"screen:{screen.name()}"


class ScreenSharing:
    def __init__(self, page):
        self.page = page
        self.origin = None
        self.request = 0
        page.featurePermissionRequested.connect(self._wanted)

    def _wanted(self, origin, feature):
        """The next wish comes only when the last is answered, or its frame is gone."""
        if feature not in FEATURES:
            return
        self.origin = origin
        self.request += 1
        tell(
            "page.wants-screen",
            page=self.page.number,
            request=self.request,
            origin=origin_of(origin),
            gesture=self.page.view.gestures.is_recent(),
            sound=FEATURES[feature],
        )

    def answer(self, request, screen, sound):
        """An answer that comes too late would be taken for that to a newer wish."""
        if request != self.request:
            return
        feature = Feature.DesktopAudioVideoCapture if sound else Feature.DesktopVideoCapture
        granted = screen == first_display()[1]
        policy = Policy.PermissionGrantedByUser if granted else Policy.PermissionDeniedByUser
        self.page.setFeaturePermission(self.origin, feature, policy)
