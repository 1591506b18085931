"""How Linux desktops are asked."""
