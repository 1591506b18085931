"""What the window host itself says, in the person's language, read from its side."""

import collections
import unicodedata

from qt import QtCore, QtWidgets

# Above pages, and in dialogs.
texts = collections.defaultdict(str)
# What Qt says, in file dialogs above all.
translation = QtCore.QTranslator()
# In which Arabic has the digits that all our windows write.
PLACES = {"ar": "ar_AE"}
spoken = {"locale": QtCore.QLocale("en")}
# What they stand on in a dialog.
WORDS = {QtWidgets.QLabel: "text", QtWidgets.QRadioButton: "text", QtWidgets.QGroupBox: "title"}


def speak(language, words):
    texts.update(words)
    locale = spoken["locale"] = QtCore.QLocale(PLACES.get(language, language))
    folder = QtCore.QLibraryInfo.path(QtCore.QLibraryInfo.LibraryPath.TranslationsPath)
    application = QtWidgets.QApplication.instance()
    application.removeTranslator(translation)
    translation.load(locale, "qtbase", "_", folder)
    application.installTranslator(translation)
    application.setLayoutDirection(locale.textDirection())


def complete(dialog, context):
    """With what Qt's translations lack, or know only without a mark for the keyboard."""
    for kind, name in WORDS.items():
        for part in dialog.findChildren(kind):
            english = part.property(name).replace("&", "")
            if english.isascii():
                words = texts.get(english) or translation.translate(context, english)
                part.setProperty(name, words or part.property(name))


def is_right_to_left(text):
    return any(unicodedata.bidirectional(letter) in ("R", "AL") for letter in text)
