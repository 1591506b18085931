"""
The fields of a PDF form on paper. What draws the sheets leaves them out, with all that stands in them, but
draws stamps, which have their look in the same place.
"""

import re
import zlib

FIELD, STAMP = b"/Widget", b"/Stamp "
# Newer files have most of what they hold packed together. Neither expression reads a part twice, or a small
# file could be made with which it takes for ever.
PACKED = re.compile(rb"<<(?=[^<>]*/ObjStm)([^<>]*)>>\s*stream\r?\n(.*?)(?:endstream|\Z)", re.DOTALL)
PLAIN = re.compile(rb"(?<!\d)(\d+) 0 obj\b")
# A small file from outside may unpack to more than there is memory.
MOST_UNPACKED = 64 * 2**20


def fields_drawn(data):
    """As it is where it is put together in a way of its own: viewers take many a file that breaks the rules."""
    try:
        return with_stamps(data)
    except (ValueError, IndexError, OverflowError, TypeError, MemoryError):
        return data


def with_stamps(data):
    data = data.replace(FIELD, STAMP) + b"\n"
    # What was filled in later stands further down, once more.
    plain = {int(found[1]): found.start() for found in PLAIN.finditer(data)}
    fields = {
        number: field
        for found in PACKED.finditer(data)
        for number, field in fields_in(*found.groups())
        if plain.get(number, 0) < found.start()
    }
    added, places = b"", {}
    for number, field in fields.items():
        places[number] = len(data) + len(added)
        added += b"%d 0 obj\n%s\nendobj\n" % (number, field.replace(FIELD, STAMP))
    return data + added + list_of(places, data, len(data) + len(added)) if places else data


def fields_in(about, packed):
    try:
        objects = zlib.decompressobj().decompress(packed, MOST_UNPACKED)
        first = number_after(b"/First", about)
        numbers = [int(number) for number in objects[:first].split()]
    except (zlib.error, ValueError):
        return []  # Behind a password, or packed in a way that hardly anybody uses.
    starts = [first + start for start in numbers[1::2]]
    ends = [*starts[1:], None]
    all_in = [(number, objects[start:end]) for number, start, end in zip(numbers[::2], starts, ends)]
    return [(number, found) for number, found in all_in if FIELD in found]


def list_of(places, data, at):
    """Tells where the new ones lie, and where the list before it, which has all others."""
    own = max(int(size) for size in re.findall(rb"/Size\s+(\d+)", data))
    rows = b"".join(b"\1" + place.to_bytes(4, "big") for place in [*places.values(), at])
    index = b" ".join(b"%d 1" % number for number in [*places, own])
    root = re.findall(rb"/Root\s+\d+\s+\d+\s+R", data)[-1]
    before = number_after(b"startxref", data[data.rindex(b"startxref") :])
    about = b"/Type/XRef/W[1 4 0]/Index[%s]/Size %d/Prev %d%s" % (index, own + 1, before, root)
    head = b"%d 0 obj\n<<%s/Length %d>>stream\n" % (own, about, len(rows))
    return head + rows + b"\nendstream\nendobj\nstartxref\n%d\n%%%%EOF\n" % at


def number_after(name, text):
    return int(re.search(name + rb"\s*(\d+)", text)[1])
