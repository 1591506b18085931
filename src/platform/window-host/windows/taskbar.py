"""What a window's button in the taskbar shows, for which Qt has no words. Only Windows has it."""

import base64
import ctypes
import sys
import uuid

from computer.win32 import com
from windows.window import windows
from wire import operation

TASKBAR_LIST = "56fdf344-fd6d-11d0-958a-006097c9a090"
WITH_PROGRESS = "ea1afb91-9e28-4b86-90e9-9e9f8a5eefaf"
IN_PROCESS = 1
# The places of the calls in the taskbar's table.
BEGIN, SET_VALUE, SET_STATE, SET_OVERLAY = 3, 9, 10, 18
NONE = 0
WHOLE = 1000
ICON_FORMAT = 0x00030000

taskbar = {"list": None}


@operation("window.progress")
def show_progress(window, fraction):
    if sys.platform != "win32":
        return
    handle = ctypes.c_void_p(int(windows[window].winId()))
    if fraction < 0:
        call(SET_STATE, handle, ctypes.c_int(NONE))
    else:
        done = round(min(fraction, 1) * WHOLE)
        call(SET_VALUE, handle, ctypes.c_ulonglong(done), ctypes.c_ulonglong(WHOLE))


@operation("window.overlay")
def show_overlay(window, png, description):
    if sys.platform != "win32":
        return
    handle = ctypes.c_void_p(int(windows[window].winId()))
    icon = ctypes.c_void_p(icon_of(base64.b64decode(png)) if png else None)
    call(SET_OVERLAY, handle, icon, ctypes.c_wchar_p(description))
    if icon:  # The taskbar has a copy.
        ctypes.windll.user32.DestroyIcon(icon)


def icon_of(png):
    make = ctypes.windll.user32.CreateIconFromResourceEx
    make.restype = ctypes.c_void_p
    return make(png, len(png), True, ICON_FORMAT, 0, 0, 0)


def call(place, *arguments):
    if taskbar["list"] is None:
        made = open_list()
        com.call(made, BEGIN)
        taskbar["list"] = made
    com.call(taskbar["list"], place, *arguments)


def open_list():
    found = ctypes.c_void_p()
    kind, wanted = (uuid.UUID(text).bytes_le for text in (TASKBAR_LIST, WITH_PROGRESS))
    ctypes.oledll.ole32.CoCreateInstance(kind, None, IN_PROCESS, wanted, ctypes.byref(found))
    return found
