"""How macOS is asked."""
