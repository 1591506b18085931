"""How questions look, wherever they are asked: as in the program's own pages, see `look.css`."""

# The one that stands out has the property `main`.
BUTTONS = """
QPushButton {
  padding: 8px 16px; border: 1px solid #e4e1d9; border-radius: 8px; outline: none;
  background: #ffffff; color: #22252b; font-size: 15px;
}
QPushButton:hover { border-color: #6a6e78; }
QPushButton[main="true"] { background: #2f5fd0; border-color: #2f5fd0; color: #ffffff; }
QPushButton:focus { border: 2px solid #22252b; padding: 7px 15px; }
"""
