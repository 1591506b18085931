"""A page: how it is seen, what it may do and what it is told."""
