"""What Qt itself says, in file dialogs above all: in the person's language, read from its side."""

from qt import QtCore, QtWidgets
from wire import operation

words = QtCore.QTranslator()


@operation("app.language")
def speak(language):
    locale = QtCore.QLocale(language)
    folder = QtCore.QLibraryInfo.path(QtCore.QLibraryInfo.LibraryPath.TranslationsPath)
    application = QtWidgets.QApplication.instance()
    application.removeTranslator(words)
    words.load(locale, "qtbase", "_", folder)
    application.installTranslator(words)
    application.setLayoutDirection(locale.textDirection())
