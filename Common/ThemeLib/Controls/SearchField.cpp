#include "Common/ThemeLib/Controls/SearchField.h"

#include "Common/ThemeLib/Theme.h"

#include <QLineEdit>
#include <QListWidget>
#include <QShortcut>

void MakeSearchField(QLineEdit& field, const QString& prompt)
{
    field.setPlaceholderText(prompt);
    field.setAccessibleName(prompt);
    field.setClearButtonEnabled(true);
    field.addAction(ThemeIcon(QStringLiteral("search")), QLineEdit::LeadingPosition);
}

void FilterByField(QListWidget& list, QLineEdit& field)
{
    QObject::connect(&field, &QLineEdit::textChanged, &list, [&list](const QString& text) {
        for (int row = 0; row < list.count(); ++row)
            list.item(row)->setHidden(!list.item(row)->text().contains(text.trimmed(), Qt::CaseInsensitive));
        list.setCurrentItem(nullptr); // else the keys would go on with one that isn't seen any more
    });
    new QShortcut(
        Qt::Key_Down, &field, &list, [&list] { list.setFocus(); }, Qt::WidgetShortcut);
}
