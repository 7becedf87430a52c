#include "Products/Mirell/FaceTools/OfferNames.h"

#include "Common/ThemeLib/CMirellEdit.h"

#include <QCompleter>
#include <QLineEdit>
#include <QStringListModel>

void MakeRoomForNames(QLineEdit& edit, const QStringList& names)
{
    if (const int room = RoomForNames(edit.maxLength(), names); room != edit.maxLength())
        edit.setMaxLength(room); // only then: it takes the selection away
}

void OfferNames(QLineEdit& edit, const QStringList& names)
{
    MakeRoomForNames(edit, names);
    // Not a new one for each time: the field also gets the keyboard back while the list of the old one is closing.
    if (auto* const known = edit.completer() ? qobject_cast<QStringListModel*>(edit.completer()->model()) : nullptr) {
        if (known->stringList() != names)
            known->setStringList(names);
        return;
    }
    auto* const completer = new QCompleter(names, &edit);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    completer->setFilterMode(Qt::MatchContains); // a family name is as good as a first name
    edit.setCompleter(completer);
}
