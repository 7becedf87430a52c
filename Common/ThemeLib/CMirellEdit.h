// CMirellEdit: a one-line field whose text always obeys its rules, whichever way the text comes in.
//
// The rules are a QValidator: typing, pasting and setText all go through it. Edits in lists and headers use
// CMirellAlphanumericEdit, which also tells once when the person is done.
#pragma once

#include <QLineEdit>
#include <QValidator>

// Takes out what is refused and keeps the rest, so that one character doesn't spoil a whole pasted text.
// Editable combo boxes use it too: combo->setValidator(new CTextRules({.refused = u"/"_s}, combo)).
class CTextRules : public QValidator {
public:
    struct Rules {
        int maxChars = 0; // 0: as many as you like
        QString refused = {};
        bool overwritesWhenFull = false; // typing into a full field replaces what follows
    };
    CTextRules(const Rules& rules, QObject* parent);

    State validate(QString& input, int& position) const override;
    void fixup(QString& input) const override;

private:
    const Rules m_rules;
};

// How many characters a field needs that takes `maxChars` of what is typed, and each of the names that it offers.
[[nodiscard]] int RoomForNames(int maxChars, const QStringList& names);

class CMirellEdit : public QLineEdit {
    Q_OBJECT
public:
    explicit CMirellEdit(QWidget* parent = nullptr);

    // What the rules leave of a text.
    [[nodiscard]] QString GetCorrectedText(const QString& text) const;
    void setText(const QString& text); // corrected
    void ReapplyRules() { setText(text()); }
};

class CMirellAlphanumericEdit : public CMirellEdit {
    Q_OBJECT
public:
    using Rules = CTextRules::Rules;
    explicit CMirellAlphanumericEdit(const Rules& rules, QWidget* parent = nullptr);

    void SetRefusedCharacters(const QString& refused);

    enum class EndKey { Enter, Escape, Tab, FocusLost };
    void Resume() { m_endNotified = false; } // the text was refused: the next end is told again

Q_SIGNALS:
    // Once for each time that the field had the keyboard. Escape means that the old text stays.
    void EditEnded(EndKey key);

protected:
    [[nodiscard]] static std::optional<EndKey> EndKeyOf(const QEvent& event);
    void End(EndKey key);

    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    Rules m_rules;
    bool m_endNotified = false;
};
