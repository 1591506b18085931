"""What the system knows of the engine's processes, and the memory that they and this one take."""

import ctypes
import os
import signal
import sys
import threading

# By then the engine has let go of all that it held for a page that went.
LET_GO_SECONDS = 3
# So many bytes at once have a place of their own, which goes with them. Among all else a small thing
# behind them would keep it, and pages have the engine hold such by the thousand.
LARGE = 256 * 1024
MMAP_THRESHOLD = -3  # As `mallopt` calls it.
# Above it a page from outside would take the computer's memory, and every program with it.
MOST_MEMORY = 4 * 2**30
# Each answer that a page has yet to read is an open file of 2 MB, in a memory of half the computer's that
# all programs share: the engine ends where nothing is left of it.
MOST_FILES = 2048
FILE = 2 * 2**20
KILL = getattr(signal, "SIGKILL", signal.SIGTERM)


def work_of(process):
    """How long it has had a processor, in the system's own measure; 0 for one that is gone."""
    if sys.platform == "win32":
        return work_on_windows(process)
    if sys.platform == "darwin":
        # An identifier in two numbers, then the time in the program and that in the system.
        facts = (ctypes.c_uint64 * 64)()
        ctypes.CDLL("/usr/lib/libSystem.B.dylib").proc_pid_rusage(process, 0, facts)
        return facts[2] + facts[3]
    facts = facts_of(process)
    return int(facts[11]) + int(facts[12]) if facts else 0


def facts_of(process):
    """As Linux tells them, from its state on; None for one that is gone."""
    try:
        with open(f"/proc/{process}/stat", "rb") as file:
            # The name before it may have spaces.
            return file.read().rpartition(b")")[2].split()
    except OSError:
        return None


def beginning_of(process):
    """Another process may have its number later, but not this too. None where it is not known."""
    facts = facts_of(process) if sys.platform == "linux" else None
    return facts and facts[19]


def work_on_windows(process):
    kernel, pointer = ctypes.windll.kernel32, ctypes.c_void_p
    kernel.OpenProcess.restype = pointer
    limited_question = 0x1000
    handle = pointer(kernel.OpenProcess(limited_question, False, process))
    times = [ctypes.c_uint64() for _ in range(4)]
    kernel.GetProcessTimes(handle, *map(ctypes.byref, times))
    kernel.CloseHandle(handle)
    _began, _ended, in_system, in_program = times
    return in_system.value + in_program.value


def send_signal(process, which):
    """False: it has gone, or there was none."""
    if process <= 0:  # It would mean this one and all that it started.
        return False
    try:
        os.kill(process, which)
    except ProcessLookupError:
        return False
    return True


def whole_memory():
    return os.sysconf("SC_PAGE_SIZE") * os.sysconf("SC_PHYS_PAGES")


def most_memory():
    return min(MOST_MEMORY, whole_memory() // 2)


def most_files():
    return min(MOST_FILES, whole_memory() // 4 // FILE)


def lacks_shared_memory():
    """As in many containers: pages would fall there, or never load."""
    if sys.platform != "linux":
        return False
    try:
        whole = os.statvfs("/dev/shm")
    except OSError:
        return True
    return whole.f_frsize * whole.f_blocks < most_files() * FILE


def own_memory():
    """What this process takes; 0 where it is not known."""
    if sys.platform != "linux":
        return 0
    with open("/proc/self/statm", "rb") as file:
        return int(file.read().split()[1]) * os.sysconf("SC_PAGE_SIZE")


def bound_memory(process):
    """On Windows the engine does it itself, and macOS has no way."""
    if sys.platform != "linux" or process <= 0:
        return
    import resource

    bounds = {resource.RLIMIT_DATA: most_memory(), resource.RLIMIT_NOFILE: most_files()}
    try:
        for what, most in bounds.items():
            _, allowed = resource.prlimit(process, what)
            # Nobody but the system's own user may raise it again.
            if allowed == resource.RLIM_INFINITY or allowed > most:
                resource.prlimit(process, what, (most, most))
    except ProcessLookupError:
        pass  # It was quicker.


def keep_large_apart():
    """From the start on. Otherwise the system would soon put ever larger ones among all else."""
    if sys.platform == "linux":
        choose = getattr(ctypes.CDLL(None), "mallopt", None)
        if choose is not None:
            choose(MMAP_THRESHOLD, LARGE)


def give_back_memory():
    """On Linux a process keeps what it has freed, and a page can have this one hold gigabytes."""
    if sys.platform == "linux":
        trim = getattr(ctypes.CDLL(None), "malloc_trim", None)
        if trim is not None:
            soon = threading.Timer(LET_GO_SECONDS, trim, (0,))
            soon.daemon = True
            soon.start()
