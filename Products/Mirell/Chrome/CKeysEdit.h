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
            const QKeySequence pressed = keySequence();
            setKeySequence(pressed); // ends the recording: the next key replaces this one
            Q_EMIT keySequenceChanged(pressed);
        }
    }
};
