"""What the privacy settings of Windows let its programs hear and see."""

import ctypes
import uuid

from computer.win32 import com

NAME = "Windows.Devices.Enumeration.DeviceAccessInformation"
OF_DEVICES = uuid.UUID("574bd3d3-5f30-45cd-8a94-724fe5973084")
# The places of the calls in the two tables.
DEVICES_OF_KIND = 8
STATUS = 8
DEVICES = {"microphone": 1, "camera": 4}
NOT_SAID, ALLOWED, DENIED, RESTRICTED = range(4)
STATUSES = {ALLOWED: "granted", NOT_SAID: "granted", DENIED: "denied", RESTRICTED: "restricted"}


def access(kind):
    if kind not in DEVICES:
        return "granted"  # Every program may see the screen.
    name, every, devices = (ctypes.c_void_p() for _ in range(3))
    status = ctypes.c_int()
    windows = ctypes.oledll.combase
    windows.WindowsCreateString(NAME, len(NAME), ctypes.byref(name))
    windows.RoGetActivationFactory(name, OF_DEVICES.bytes_le, ctypes.byref(every))
    windows.WindowsDeleteString(name)
    com.call(every, DEVICES_OF_KIND, ctypes.c_int(DEVICES[kind]), ctypes.pointer(devices))
    com.call(devices, STATUS, ctypes.pointer(status))
    for thing in (devices, every):
        com.call(thing, com.RELEASE)
    return STATUSES[status.value]


def ask_person(kind):
    """Windows does not ask them."""
    return access(kind) == "granted"
