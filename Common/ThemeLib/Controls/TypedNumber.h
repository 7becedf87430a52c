// What people mean by a number that they type or paste, wherever they learnt to write it.
//
// "1,920" and "1.920" are thousands where that sign isn't the decimal one; "2.5" and "2,5" are the same everywhere.
// Only three digits behind a sign can be thousands. Spaces and apostrophes between them are, too.
#pragma once

#include <QLocale>

#include <optional>

class QKeyEvent;

struct TypedNumber {
    bool isNegative = false;
    QString whole, fraction; // digits from 0 to 9
    bool hasPoint = false;
    bool mayGroup = false; // what comes next decides whether its sign stands before thousands or decimals
    QString typed;         // its digits and signs as they are

    [[nodiscard]] std::optional<double> GetValue() const; // none without a digit
};

struct NumberPlaces {
    int decimals = 0;        // without any, three digits are thousands behind the decimal sign, too
    double greatest = 1e100; // below 1000 there are no thousands: "1,125" is no exposure of 1125
};

// Reads up to what belongs to no number, such as a unit.
[[nodiscard]] TypedNumber ReadTypedNumber(
    const QString& text, const NumberPlaces& places, const QLocale& locale = QLocale());

[[nodiscard]] bool IsMinus(QChar c);
[[nodiscard]] bool IsNumberSign(QChar c, const QLocale& locale); // a decimal sign, here or elsewhere

// The decimal key of the keypad means the decimal sign, whatever it says.
[[nodiscard]] QString GetTypedText(const QKeyEvent& key, const QLocale& locale = QLocale());
