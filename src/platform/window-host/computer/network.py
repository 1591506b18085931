"""What the computer's settings say of the way to an address."""

from qt import QtCore, QtNetwork
from wire import Later, operation

ProxyType = QtNetwork.QNetworkProxy.ProxyType


@operation("network.proxy")
def system_proxy(url):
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


@operation("network.addresses")
def addresses(name):
    later = Later()
    QtNetwork.QHostInfo.lookupHost(
        name, lambda found: later.answer([address.toString() for address in found.addresses()])
    )
    return later
