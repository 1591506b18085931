"""What a page may take, so that none holds up all others: they share one thread."""
