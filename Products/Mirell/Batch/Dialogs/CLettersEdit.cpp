#include "Products/Mirell/Batch/Dialogs/CLettersEdit.h"

#include "Common/Catalog/Folders/NameTemplate.h"

#include <QRegularExpressionValidator>

CLettersEdit::CLettersEdit(int number)
{
    setMaxLength(5);
    setValidator(new QRegularExpressionValidator(QRegularExpression(QStringLiteral("[A-Za-z]*")), this));
    connect(this, &QLineEdit::textEdited, this, [this](const QString& typed) {
        const int cursor = cursorPosition();
        setText(typed.toUpper());
        setCursorPosition(cursor);
    });
    SetNumber(number);
}

void CLettersEdit::SetNumber(int number)
{
    setText(NumberToLetters(number));
}

int CLettersEdit::GetNumber() const
{
    return int(LettersToNumber(text()));
}
