"""What Qt and its engine find around them: set before they are loaded."""

import locale
import os
import site
import sys

# This process starts without the person's own Python packages, which would stand in for the system's.
# Some have Qt only there.
if sys.flags.no_user_site:
    sys.path.append(site.getusersitepackages())
# Told to say more, as for a report on some other program, Qt writes down all that pages say: the PIN too.
# The engine would report its graphics at every start, and warn where the computer has no driver for them;
# Qt would say which folder it takes where the system names none for the session.
os.environ["QT_LOGGING_RULES"] = "*.debug=false;*.info=false;qt.webenginecontext*=false;default.warning=false"
if sys.platform == "linux" and not os.path.exists("/dev/dri"):
    # Without a graphics card OpenGL is only imitated, and every picture takes much longer.
    os.environ.setdefault("QT_QUICK_BACKEND", "software")
    # Else the imitation is loaded all the same, and takes 15 MB.
    os.environ.setdefault("QT_XCB_GL_INTEGRATION", "none")
# Else the engine tells screen readers nothing of its pages. Qt asks the desktop whether there are any.
os.environ.setdefault("QTWEBENGINE_ENABLE_LINUX_ACCESSIBILITY", "1")
try:
    locale.setlocale(locale.LC_ALL, "")
except locale.Error:
    # Named but never installed. The engine would read no file whose name has other than Latin letters.
    os.environ["LC_ALL"] = "C.UTF-8"
# Set for some other program, they would weaken every page here: open it to whoever asks at a port,
# take its walls away, write down the keys of its connections.
for name in (
    "QTWEBENGINE_REMOTE_DEBUGGING",
    "QTWEBENGINE_DISABLE_SANDBOX",
    "CHROME_SANDBOX_DEBUGGING",
    "SSLKEYLOGFILE",
):
    os.environ.pop(name, None)
# libproxy doesn't read `all_proxy`, nor some addresses without a scheme, such as 10.0.0.1:3128. Without this,
# the app would connect past the proxy.
for name in "http_proxy", "https_proxy":
    variables = name, name.upper(), "all_proxy", "ALL_PROXY"
    address = next(filter(None, map(os.environ.get, variables)), "").strip()
    if address:
        os.environ[name] = address if "://" in address else f"http://{address}"


# One that lives answers sooner, also on a busy computer.
READERS_SECONDS = 5
# The desktop says that a screen reader listens, or what else needs to be told of windows.
has_readers = False


def find_readers():
    """
    Qt asks the desktop's service for screen readers whether there are any, and waits for as long as that
    takes. It asks nobody where it is told to whom they listen.
    """
    global has_readers
    try:
        from jeepney import DBusAddress, MessageFlag, MessageType, new_method_call
        from jeepney.io.blocking import open_dbus_connection

        service = DBusAddress("/org/a11y/bus", "org.a11y.Bus", "org.freedesktop.DBus.Properties")
        ask = new_method_call(service, "Get", "ss", ("org.a11y.Status", "IsEnabled"))
        ask.header.flags |= MessageFlag.no_auto_start
        with open_dbus_connection() as connection:
            answer = connection.send_and_get_reply(ask, timeout=READERS_SECONDS)
        is_answer = answer.header.message_type == MessageType.method_return
        has_readers = is_answer and answer.body[0][1]
    except TimeoutError:
        os.environ["AT_SPI_BUS_ADDRESS"] = "unix:path=/dev/null"
    except (ImportError, OSError, LookupError, RuntimeError, ValueError):
        pass  # Without a bus Qt asks nobody either.


def start_words():
    """
    What Qt's application is made with. Under Wayland no window is put in its place or above all others,
    and no page sees the screen: so X11, wherever the session offers it and the person names nothing.
    """
    is_named = "QT_QPA_PLATFORM" in os.environ
    is_x11 = sys.platform == "linux" and os.environ.get("DISPLAY") and not is_named
    return [sys.argv[0], *(["-platform", "xcb;wayland"] if is_x11 else [])]
