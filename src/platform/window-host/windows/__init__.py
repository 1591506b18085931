"""Windows, what stands above their pages, and all else of the program that is on the screen."""
