"""What pages share: storage, cookies, and the way to the net."""
