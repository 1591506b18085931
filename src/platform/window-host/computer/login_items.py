"""What the computer opens when the person signs in."""

from computer.this_system import module_for
from wire import operation


@operation("login-item.read")
def read(item):
    return module_for("login_items").LoginItem(item).read()


@operation("login-item.set")
def set_item(item, on):
    module_for("login_items").LoginItem(item).set(on)
