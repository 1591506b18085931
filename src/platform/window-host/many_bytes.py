"""Many bytes on their way to the main side: in one line, both would stand still over them."""

import base64
import itertools

from wire import Numbered, operation

MOST_BYTES = 1024 * 1024

numbers = itertools.count(1)
rests = Numbered()


def in_parts(data):
    """The first part, with the number under which the main side asks for the rest."""
    part, more = data[:MOST_BYTES], memoryview(data)[MOST_BYTES:]
    rest = next(numbers) if more else None
    if more:
        rests[rest] = more
    return {"data": base64.b64encode(part).decode(), "rest": rest}


@operation("bytes.rest")
def next_part(rest):
    return in_parts(rests.pop(rest))
