// CMirellNumericEdit: the field for a number that is typed, whole or with decimals.
//
//     new CMirellNumericEdit({.least = 1, .greatest = 65535, .value = 1920, .unit = u" px"_s})
//
// Its value always lies in its range. Of typed and pasted text it keeps what belongs to a number, read as
// ReadTypedNumber tells; the minus sign switches the sign from anywhere; arrows, page keys and the wheel step. With
// setWrapping, for angles, a number beyond the range goes round, too.
// The fields of Qt make 25 of a typed "2.5" where one writes "2,5" or wants whole numbers: don't use them.
#pragma once

#include "Common/ThemeLib/Controls/TypedNumber.h"

#include <QDoubleSpinBox>

class CMirellNumericEdit : public QDoubleSpinBox {
    Q_OBJECT

public:
    struct Rules {
        double least = 0, greatest = 999'999'999, value = 0;
        int decimals = 0;
        QString unit = {}; // stands behind the number
        double step = 1;
        int wholeDigits = 9;
        bool padsWholeDigits = false; // "007"
        bool padsDecimals = false;    // "2.50" rather than "2.5"
        // A number outside the range isn't quietly replaced by the limit: leaving the field says what is allowed.
        bool explainsRange = false;
        bool hasArrows = true;
    };
    explicit CMirellNumericEdit(const Rules& rules, QWidget* parent = nullptr);

    // Without news. Rounded half away from zero; what is no number changes nothing.
    void SetValue(double value);
    void SetRules(const Rules& rules); // keeps the value, as far as it fits
    void SetLimits(double least, double greatest);
    [[nodiscard]] double GetValue() const { return value(); }
    [[nodiscard]] int GetInt() const { return qRound(std::clamp<double>(value(), INT_MIN, INT_MAX)); }
    [[nodiscard]] bool IsEmpty() const { return cleanText().isEmpty(); } // just now, while it is being typed

    QSize sizeHint() const override;
    QValidator::State validate(QString& input, int& position) const override;
    void fixup(QString& input) const override;
    double valueFromText(const QString& text) const override;
    QString textFromValue(double value) const override;

Q_SIGNALS:
    void ValueChanged(double value); // by the person, with every key that gives a number in the range

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    bool eventFilter(QObject* edit, QEvent* event) override;

private:
    [[nodiscard]] TypedNumber Read(QString text) const;                // as far as there are places for it
    [[nodiscard]] QString GetCorrectedText(const QString& text) const; // sign, digits and point; without the unit
    bool TakeCharacter(const QString& typed);
    [[nodiscard]] bool IsOutOfRange() const;
    void ShowRangeError();

    Rules m_rules;
    bool m_isQuiet = false;
};

// For whole numbers.
class CMirellIntegerEdit : public CMirellNumericEdit {
    Q_OBJECT

public:
    CMirellIntegerEdit(int least, int greatest, int value = 0, const QString& unit = {}, QWidget* parent = nullptr);

    [[nodiscard]] int value() const { return GetInt(); }
};
