"""What the window host itself says, in the person's language, read from its side."""

import collections

from qt import QtCore, QtWidgets
from wire import operation

# Above pages.
texts = collections.defaultdict(str)
# What Qt says, in file dialogs above all.
translation = QtCore.QTranslator()


@operation("app.language")
def speak(language, words):
    texts.update(words)
    locale = QtCore.QLocale(language)
    folder = QtCore.QLibraryInfo.path(QtCore.QLibraryInfo.LibraryPath.TranslationsPath)
    application = QtWidgets.QApplication.instance()
    application.removeTranslator(translation)
    translation.load(locale, "qtbase", "_", folder)
    application.installTranslator(translation)
    application.setLayoutDirection(locale.textDirection())
