"""Where a choice of files begins: in the folder of the last one."""

import os

from computer.folders import folders

last = {"folder": None}


def first_folder(wanted=""):
    return nearest(wanted or last["folder"] or folders()["documents"])


def remember(chosen):
    last["folder"] = chosen if os.path.isdir(chosen) else os.path.dirname(chosen)


def nearest(folder):
    """One that is there: a new home may have no place for documents yet."""
    above = os.path.dirname(folder)
    # A drive that was taken out has nothing above it.
    return folder if os.path.isdir(folder) or above == folder else nearest(above)
