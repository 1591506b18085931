"""What the person is asked: in the name of a site above its page, or in boxes of their own."""
