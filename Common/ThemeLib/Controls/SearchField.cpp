#include "Common/ThemeLib/Controls/SearchField.h"

#include "Common/ThemeLib/Theme.h"

#include <QLineEdit>

void MakeSearchField(QLineEdit& field, const QString& prompt)
{
    field.setPlaceholderText(prompt);
    field.setAccessibleName(prompt);
    field.setClearButtonEnabled(true);
    field.addAction(ThemeIcon(QStringLiteral("search")), QLineEdit::LeadingPosition);
}
