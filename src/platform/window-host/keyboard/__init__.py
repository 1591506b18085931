"""Keys on their way to a page, and those that it leaves."""
