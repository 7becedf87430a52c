#include "Products/Mirell/FaceTools/OfferNames.h"

#include <QCompleter>
#include <QLineEdit>

void OfferNames(QLineEdit& edit, const QStringList& names)
{
    edit.setMaxLength(LongestPersonName);
    QStringList sorted = names;
    sorted.sort(Qt::CaseInsensitive);
    delete edit.completer();
    auto* const completer = new QCompleter(sorted, &edit);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    completer->setFilterMode(Qt::MatchContains); // a family name is as good as a first name
    edit.setCompleter(completer);
}
