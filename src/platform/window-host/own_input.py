"""The lines that the main side sends, for one reader alone."""

import os


def take_input():
    """
    What is loaded later looks at the standard input, as some drivers of Windows do, and there whoever
    looks at a pipe waits until its reader has read something.
    """
    own = os.fdopen(os.dup(0), "rb")
    nothing = os.open(os.devnull, os.O_RDONLY)
    os.dup2(nothing, 0)
    os.close(nothing)
    return own
