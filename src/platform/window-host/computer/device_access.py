"""Whether the system lets the program hear and see: on macOS and Windows the person says it."""

from computer.this_system import module_for
from wire import operation


@operation("device.access")
def access(kind):
    return module_for("device_access").access(kind)


@operation("device.ask")
def ask_person(kind):
    return module_for("device_access").ask_person(kind)
