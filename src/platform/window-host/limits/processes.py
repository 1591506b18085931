"""What the system knows of the engine's processes, and the memory that they and this one take."""

import contextlib
import ctypes
import math
import os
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


def ask_of(process, ask, gone=None):
    """What it answers to `ask`; `gone`: it has gone, or there was none."""
    import psutil  # Takes its time, and is first asked for a page from outside.

    if process <= 0:
        return gone
    try:
        return ask(psutil.Process(process))
    except psutil.Error:
        return gone


def work_of(process):
    """How many seconds it has had a processor."""
    return ask_of(process, lambda known: sum(known.cpu_times()[:2]), gone=0)


def beginning_of(process):
    """Another process may have its number later, but not this too. None: it has gone."""
    return ask_of(process, lambda known: known.create_time())


def files_of(process):
    """How many it has open."""
    return ask_of(process, lambda known: known.num_fds(), gone=0) if sys.platform == "linux" else 0


def end_process(process):
    ask_of(process, lambda known: known.kill())


def end_same_process(process, beginning):
    """One that may have ended long ago: whoever has its number by now goes on."""
    if beginning is not None and beginning == beginning_of(process):
        end_process(process)


def let_rest(process):
    """False: it has gone."""
    return ask_of(process, lambda known: known.suspend() is None, gone=False)


def let_go_on(process):
    ask_of(process, lambda known: known.resume())


def whole_memory():
    return os.sysconf("SC_PAGE_SIZE") * os.sysconf("SC_PHYS_PAGES")


def most_memory():
    return min(MOST_MEMORY, whole_memory() // 2)


def most_files():
    return min(MOST_FILES, whole_memory() // 4 // FILE)


def lacks_shared_memory():
    """As in many containers, or where it is full: pages would fall there, or never load."""
    if sys.platform != "linux":
        return False
    try:
        shared = os.statvfs("/dev/shm")
    except OSError:
        return True
    room = shared.f_frsize * min(shared.f_blocks, 4 * shared.f_bavail)
    # Where nothing bounds the number of files, both are 0.
    takes_files = shared.f_favail or not shared.f_files
    return room < most_files() * FILE or not takes_files or not os.access("/dev/shm", os.W_OK)


def own_memory():
    """What this process takes; 0 where it is not known."""
    if sys.platform != "linux":
        return 0
    with open("/proc/self/statm", "rb") as file:
        return int(file.read().split()[1]) * os.sysconf("SC_PAGE_SIZE")


def bound_memory(process):
    """
    Limits the memory and the open files of a process. Does nothing on Windows, where Chromium does that
    itself, and on macOS, which has no way to do it.
    """
    change_limits(process, lambda now, maximum, _: min(now, maximum))


def remove_limits(process):
    """
    Removes the limits that `bound_memory` has set. The process gets the limits of this process again, with
    which Chromium has started it.
    """
    change_limits(process, lambda now, maximum, own: own if now == maximum else now)


def change_limits(process, choose):
    """
    Changes the memory limit and the limit of open files. For each of them, `choose` gets the present limit,
    the maximum for external pages and the limit of this process, and returns the new limit.
    """
    if sys.platform != "linux" or process <= 0:  # With 0, the limits of this process would change.
        return
    import resource

    def number(limit):
        return math.inf if limit == resource.RLIM_INFINITY else limit

    maxima = {resource.RLIMIT_DATA: most_memory(), resource.RLIMIT_NOFILE: most_files()}
    for what, maximum in maxima.items():
        with contextlib.suppress(OSError):  # The process has exited.
            # Only the soft limit changes. Each new process of Chromium sets both limits itself, and would
            # exit if a lower hard limit prevented that.
            now, hard = resource.prlimit(process, what)
            chosen = min(choose(number(now), maximum, number(resource.getrlimit(what)[0])), number(hard))
            if chosen != number(now):
                soft = resource.RLIM_INFINITY if chosen == math.inf else chosen
                resource.prlimit(process, what, (soft, hard))


def leave_no_images():
    """
    Of this process and the main side, whose programs take after them: the image of one that breaks down
    shows notes and the PIN. Where the system hands it to a program, the limit alone isn't heeded.
    """
    if sys.platform != "linux":
        return
    import resource

    for process in (os.getpid(), os.getppid()):
        with contextlib.suppress(OSError):  # As where a container's `/proc` is only to be read.
            resource.prlimit(process, resource.RLIMIT_CORE, (0, 0))
            with open(f"/proc/{process}/coredump_filter", "w") as parts:
                parts.write("0")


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
