import unittest
from unittest import mock


class Played(unittest.TestCase):
    """Something in the place of what the system has, until the test has ended."""

    def replace(self, name, value):
        patch = mock.patch(name, value, create=True)
        patch.start()
        self.addCleanup(patch.stop)
        return value
