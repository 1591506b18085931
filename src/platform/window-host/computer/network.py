"""What the computer's settings say of the way to an address."""

import contextlib
import queue
import threading
import traceback

from computer.this_system import module_for
from qt import QtCore, QtNetwork
from wire import Later, Refusal, operation, tell

ProxyType = QtNetwork.QNetworkProxy.ProxyType
SILENT_SECONDS = 10
asked, taken = queue.SimpleQueue(), queue.SimpleQueue()
is_free = threading.Event()
is_free.set()


@operation("network.proxy")
def system_proxy(url):
    later = Later()
    # By then the answer has its number, and any thread may give it.
    QtCore.QTimer.singleShot(0, lambda: asked.put((url, later)))
    return later


@operation("network.addresses")
def addresses(name):
    later = Later()
    QtNetwork.QHostInfo.lookupHost(
        name, lambda found: later.answer([address.toString() for address in found.addresses()])
    )
    return later


def answer_all():
    """
    The settings may name a script in a network that the person has left. After minutes the computer
    itself goes without the proxies, and here whoever asks does so sooner.
    """
    while True:
        url, later = asked.get()
        if is_free.is_set():
            is_free.clear()
            taken.put((url, later))
            for _ in range(SILENT_SECONDS):
                is_free.wait(1)  # All the time in which this program stood still counts as one.
        later.answer(None)  # Unless it has its answer.


def find_all():
    proxy_for = None
    is_reported = False
    while True:
        url, later = taken.get()
        try:
            proxy_for = proxy_for or finder()
            later.answer(proxy_for(url))
        except LookupError as reason:
            later.refuse("unsupported", str(reason))
            if not is_reported:  # Once is enough for the log, because pages open many connections.
                is_reported = True
                tell("network.no-usable-proxy")
        except Exception:
            later.refuse("failed", traceback.format_exc())
        is_free.set()


def finder():
    with contextlib.suppress(Refusal, OSError):  # The system's own library may be missing.
        return module_for("proxies").proxy_for
    return proxy_by_qt


def proxy_by_qt(url):
    """All windows stand still meanwhile."""
    query = QtNetwork.QNetworkProxyQuery(QtCore.QUrl(url))
    proxy = QtNetwork.QNetworkProxyFactory.systemProxyForQuery(query)[0]
    if proxy.type() in (ProxyType.NoProxy, ProxyType.DefaultProxy):
        return None
    return {
        "kind": "socks" if proxy.type() == ProxyType.Socks5Proxy else "http",
        "host": proxy.hostName(),
        "port": proxy.port(),
        "user": proxy.user(),
        "password": proxy.password(),
    }


for work in (answer_all, find_all):
    threading.Thread(target=work, daemon=True).start()
