"""How Windows is asked."""
