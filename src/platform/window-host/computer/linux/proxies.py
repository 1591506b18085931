"""The proxies that a Linux desktop names, asked as Qt asks too, but without Python standing still."""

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
KINDS = {"http": "http", "socks": "socks", "socks5": "socks", "direct": None}


def proxy_for(url):
    """For one thread alone."""
    found = library.px_proxy_factory_get_proxies(factory, url.encode())
    try:
        named = [urlsplit(name.decode()) for name in itertools.takewhile(bool, found or ())]
    finally:
        library.px_proxy_factory_free_proxies(found)
    first = next((proxy for proxy in named if proxy.scheme in KINDS), None)
    if first is None or KINDS[first.scheme] is None:
        return None
    return {
        "kind": KINDS[first.scheme],
        "host": first.hostname,
        "port": first.port or 0,
        "user": unquote(first.username or ""),
        "password": unquote(first.password or ""),
    }
