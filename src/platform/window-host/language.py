"""What Qt itself says, in file dialogs above all: in the person's language, read from its side."""

import above_page
from qt import QtCore, QtWidgets
from wire import operation

translation = QtCore.QTranslator()


@operation("app.language")
def speak(language, words):
    above_page.words.update(words)
    locale = QtCore.QLocale(language)
    folder = QtCore.QLibraryInfo.path(QtCore.QLibraryInfo.LibraryPath.TranslationsPath)
    application = QtWidgets.QApplication.instance()
    application.removeTranslator(translation)
    translation.load(locale, "qtbase", "_", folder)
    application.installTranslator(translation)
    application.setLayoutDirection(locale.textDirection())
