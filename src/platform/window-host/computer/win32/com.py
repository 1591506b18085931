"""How the objects of Windows are called, whose calls stand in a table by their places."""

import ctypes

RELEASE = 2


def call(thing, place, *arguments):
    table = ctypes.cast(thing, ctypes.POINTER(ctypes.POINTER(ctypes.c_void_p))).contents
    types = [type(argument) for argument in arguments]
    answer = ctypes.WINFUNCTYPE(ctypes.c_long, ctypes.c_void_p, *types)(table[place])(thing, *arguments)
    if answer < 0:
        raise ctypes.WinError(answer)
