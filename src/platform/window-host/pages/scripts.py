"""Scripts of ours in a page: among its own, or in a world apart that it cannot reach."""

from qt import QtWebEngineCore

Script = QtWebEngineCore.QWebEngineScript
PAGE = Script.ScriptWorldId.MainWorld.value
APART = Script.ScriptWorldId.ApplicationWorld.value


def run_in_every_document(page, text, world, frames=False):
    """Before the document's own scripts. A frame inside a page may be anybody's."""
    script = Script()
    script.setInjectionPoint(Script.InjectionPoint.DocumentCreation)
    script.setWorldId(world)
    script.setRunsOnSubFrames(frames)
    script.setSourceCode(text)
    page.scripts().insert(script)
    return script
