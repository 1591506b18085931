"""Addresses as the main side gets them."""

from qt import QtCore


def text_of(url):
    """As it is sent: what a person would rather read has spaces, and letters that turn the text."""
    return bytes(url.toEncoded()).decode()


def document_of(url):
    """Without the place in it."""
    return text_of(url).partition("#")[0]


def host_of(url):
    """Foreign letters can look like any other site's."""
    return url.host(QtCore.QUrl.ComponentFormattingOption.FullyEncoded)


def origin_of(url):
    """The engine gives a page's whole address for some of its requests."""
    if url.scheme() == "file":
        return "file://"
    if not host_of(url):
        return "null"
    port = "" if url.port() < 0 else f":{url.port()}"
    return f"{url.scheme()}://{host_of(url)}{port}"
