#include "Common/ThemeLib/Controls/LetType.h"

#include <QComboBox>
#include <QLineEdit>

void LetType(QComboBox& list)
{
    list.setEditable(true);
    list.setInsertPolicy(QComboBox::NoInsert);
    list.setCompleter(nullptr);
    QObject::disconnect(list.lineEdit(), &QLineEdit::editingFinished, &list, nullptr);
}
