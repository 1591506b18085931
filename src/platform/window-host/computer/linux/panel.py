"""The desktop's panel, which has a place for the icons near the clock."""

from computer.linux import bus

WATCHER = bus.service(
    "org.kde.StatusNotifierWatcher", "org.freedesktop.DBus.Properties", "/StatusNotifierWatcher"
)


def once_it_answers(run):
    """Qt asks it the same for each icon, and would stand still with all windows until it answers."""
    wanted = WATCHER.bus_name, "IsStatusNotifierHostRegistered"
    # Without such a panel the bus itself answers, and Qt looks for one of the older kind.
    bus.session.begin(WATCHER, "Get", "ss", *wanted, ended=lambda _: run())
