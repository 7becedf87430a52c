// CLettersEdit: the field for the first of names that count with letters: "A", "AB".
#pragma once

#include <QLineEdit>

class CLettersEdit : public QLineEdit {
    Q_OBJECT

public:
    explicit CLettersEdit(int number = 0); // as NumberToLetters counts

    void SetNumber(int number);
    [[nodiscard]] int GetNumber() const;
};
