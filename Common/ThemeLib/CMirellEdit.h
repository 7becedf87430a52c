// CMirellEdit: a one-line field whose text always obeys its rules, whichever way the text comes in.
//
// The rules are a QValidator: typing, pasting and setText all go through it. Edits in lists and headers use
// CMirellAlphanumericEdit, which also tells once when the person is done.
#pragma once

#include <QLineEdit>

class CMirellEdit : public QLineEdit {
    Q_OBJECT
public:
    explicit CMirellEdit(QWidget* parent = nullptr);

    // What the rules leave of a text.
    [[nodiscard]] QString GetCorrectedText(const QString& text) const;
    void setText(const QString& text); // corrected
    void ReapplyRules() { setText(text()); }

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void PasteCorrected();
};

class CMirellAlphanumericEdit : public CMirellEdit {
    Q_OBJECT
public:
    struct Rules {
        int maxChars = 0; // 0: as many as you like
        QString refused = {};
    };
    explicit CMirellAlphanumericEdit(const Rules& rules, QWidget* parent = nullptr);

    void SetRefusedCharacters(const QString& refused);

    enum class EndKey { Enter, Escape, Tab, FocusLost };

Q_SIGNALS:
    // Once for each time that the field had the keyboard. Escape means that the old text stays.
    void EditEnded(EndKey key);

protected:
    bool event(QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void End(EndKey key);

    bool m_endNotified = false;
};
