// CKeysEdit: takes one key with its modifiers. Enter, Escape and Tab stay the dialog's, so that the keyboard can leave
// it; Backspace empties it.
#pragma once

#include <QKeyEvent>
#include <QKeySequenceEdit>

class CKeysEdit : public QKeySequenceEdit {
public:
    using QKeySequenceEdit::QKeySequenceEdit;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isPlain = (event->modifiers() & ~Qt::KeypadModifier) == Qt::NoModifier;
        const int key = event->key();
        if (isPlain && (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape))
            return event->ignore();
        if (isPlain && key == Qt::Key_Backspace)
            return clear();
        QKeySequenceEdit::keyPressEvent(event);
        if (!keySequence().isEmpty()) {
            // Shift belongs to a sign that needs it: Ctrl++ is the same key on every keyboard. Ctrl+Shift+5 isn't
            // Ctrl+%, which no category could have.
            const int below = keySequence()[0].key();
            const bool isAboveDigit = below != key && below >= Qt::Key_0 && below <= Qt::Key_9;
            const QChar sign = key < 0x10000 ? QChar(key) : QChar();
            const bool isSign = sign.isPrint() && !sign.isLetter() && !sign.isSpace() && !isAboveDigit;
            const QKeySequence pressed = isSign && event->modifiers() & Qt::ShiftModifier
                ? QKeySequence(int(event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier)) | key)
                : keySequence();
            setKeySequence(pressed); // ends the recording: the next key replaces this one
            Q_EMIT keySequenceChanged(pressed);
        }
    }
};
