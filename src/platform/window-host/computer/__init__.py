"""What the person's computer is, has and does; its three systems each have a room of their own."""
