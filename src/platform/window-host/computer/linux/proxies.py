"""Reads a Linux desktop's proxy settings with libproxy, as Qt does, but without blocking all of Python."""

import ctypes
import itertools
from urllib.parse import unquote, urlsplit

library = ctypes.CDLL("libproxy.so.1")
names = ctypes.POINTER(ctypes.c_char_p)
library.px_proxy_factory_new.restype = ctypes.c_void_p
library.px_proxy_factory_get_proxies.restype = names
library.px_proxy_factory_get_proxies.argtypes = ctypes.c_void_p, ctypes.c_char_p
library.px_proxy_factory_free_proxies.argtypes = (names,)
factory = library.px_proxy_factory_new()
# The kinds of proxies that the main side can use, by the URL schemes that libproxy returns for them.
KINDS = {"http": "http", "socks": "socks", "socks5": "socks", "socks5h": "socks"}
DEFAULT_PORTS = {"http": 80, "socks": 1080}


def proxy_for(url):
    """
    Returns the first usable proxy for the URL, or None if the system says to connect directly. Raises a
    LookupError if the system names only proxies that the main side can't use. Only one thread may call it.
    """
    found = library.px_proxy_factory_get_proxies(factory, url.encode())
    try:
        addresses = [name.decode() for name in itertools.takewhile(bool, found or ())]
    finally:
        library.px_proxy_factory_free_proxies(found)
    for address in addresses:
        if address.lower().startswith("direct:"):
            return None
        proxy = read_proxy(address)
        if proxy is not None:
            return proxy
    raise LookupError("the system names no proxy that can be used here")


def read_proxy(address):
    """Returns None for a proxy of another kind, and for an address that can't be read."""
    try:
        parts = urlsplit(address if "://" in address else f"http://{address}")
        kind, port = KINDS.get(parts.scheme), parts.port
    except ValueError:
        return None
    if kind is None or not parts.hostname:
        return None
    return {
        "kind": kind,
        "host": parts.hostname,
        "port": port or DEFAULT_PORTS[kind],
        "user": unquote(parts.username or ""),
        "password": unquote(parts.password or ""),
    }
