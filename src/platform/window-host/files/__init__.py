"""What goes from pages to the person's disk, printer and other programs, and back."""
