"""What a page may do: the main side says it, now or later."""

import itertools
from functools import partial

from addresses import origin_of
from qt import QtWebEngineCore
from wire import Numbered, tell

Feature = QtWebEngineCore.QWebEnginePage.Feature
Policy = QtWebEngineCore.QWebEnginePage.PermissionPolicy

PERMISSIONS = {
    Feature.MediaAudioCapture: ("media", ["audio"]),
    Feature.MediaVideoCapture: ("media", ["video"]),
    Feature.MediaAudioVideoCapture: ("media", ["audio", "video"]),
    Feature.Notifications: ("notifications", []),
    Feature.Geolocation: ("geolocation", []),
    Feature.MouseLock: ("pointer-lock", []),
}
# Of a screen or a window, with the computer's sound or without it. That is more than a yes or a no:
# see `ScreenSharing`.
OF_SCREENS = {Feature.DesktopAudioVideoCapture: True, Feature.DesktopVideoCapture: False}


def settle(page, origin, feature, granted):
    policy = Policy.PermissionGrantedByUser if granted else Policy.PermissionDeniedByUser
    # Newer engines would go by the one answer from now on, also once the workspace is covered.
    for said in (policy, Policy.PermissionUnknown):
        page.setFeaturePermission(origin, feature, said)


class PagePermissions:
    def __init__(self, page):
        self.page = page
        self.requests = Numbered()
        self.numbers = itertools.count(1)
        # What waits for each answer. A page may ask the same without an end; one answer is for all.
        self.asked = {}
        page.featurePermissionRequested.connect(self._wanted)

    def _wanted(self, origin, feature):
        if feature in OF_SCREENS:
            return
        permission, media = PERMISSIONS.get(feature, ("other", []))
        self.ask(origin, permission, partial(settle, self.page, origin, feature), media)

    def ask(self, origin, permission, decide, media=()):
        question = origin_of(origin), permission, *media
        is_asked, self.asked[question] = question in self.asked, decide
        if is_asked:
            return
        request = next(self.numbers)
        self.requests[request] = question
        tell(
            "page.permission",
            page=self.page.number,
            request=request,
            origin=origin_of(origin),
            permission=permission,
            media=media,
            byPerson=self.page.view.gestures.is_recent(),
        )

    def answer(self, request, granted):
        self.asked.pop(self.requests.pop(request))(granted)
