"""The screens that windows stand on."""

from qt import QtGui
from wire import tell

numbers = {}


def displays():
    primary = QtGui.QGuiApplication.primaryScreen()
    return [
        {
            "id": numbers.setdefault(screen.name(), len(numbers) + 1),
            "label": label_of(screen),
            "bounds": bounds_of(screen.geometry()),
            "workArea": bounds_of(screen.availableGeometry()),
            "scaleFactor": screen.devicePixelRatio(),
            "primary": screen == primary,
        }
        for screen in QtGui.QGuiApplication.screens()
    ]


def watch(application):
    def changed(*_):
        tell("displays.changed", displays=displays())

    def watch_one(screen):
        screen.geometryChanged.connect(changed)
        screen.availableGeometryChanged.connect(changed)

    def added(screen):
        watch_one(screen)
        changed()

    for screen in application.screens():
        watch_one(screen)
    application.screenAdded.connect(added)
    application.screenRemoved.connect(changed)
    application.primaryScreenChanged.connect(changed)


def bounds_of(rectangle):
    return dict(zip(("x", "y", "width", "height"), rectangle.getRect()))


def label_of(screen):
    return screen.model() or screen.name()
