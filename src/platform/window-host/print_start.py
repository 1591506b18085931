"""
A page from outside at the moment when it begins to print. The engine ends, and all windows with it,
where a page is gone by then. So it hears before that that it is printed, and once it has done what it
does for that it stands still until it has begun: nothing of its own can end it in between.
"""

from page_scripts import APART, run_in_every_document

# The engine tells it once more, in the midst of it.
HEAR_ONCE = """addEventListener('beforeprint', event => {
  if (event.isTrusted) event.stopImmediatePropagation();
}, true);"""
TELL = """{
  const tell = frame => {
    try {
      frame.dispatchEvent(new Event('beforeprint'));
    } catch {
      return; // Of another site.
    }
    for (let at = 0; at < frame.length; at += 1) tell(frame[at]);
  };
  tell(window);
  globalThis.played = [...document.querySelectorAll('audio, video')].filter(one => !one.paused);
}"""
# What plays stops for good where its page stands still.
PLAY_ON = "for (const one of played) one.play().catch(() => {});"


def prepare(page):
    run_in_every_document(page, HEAR_ONCE, APART, frames=True)


def once_still(page, begin):
    """`begin` answers whether it has had the page printed, which may have gone all the same."""

    def stand_still(_):
        if page.held is None:
            begin()
        else:
            page.stand_still(True)
            page.runJavaScript("0", APART, print_still)

    def print_still(_):
        may_print = begin()
        if page.held is not None:
            page.once_free(lambda: page.runJavaScript(PLAY_ON, APART))
            if not may_print:
                page.free()

    page.held = page.held or []
    page.runJavaScript(TELL, APART, stand_still)
