#include "Common/ThemeLib/LongWork.h"

#include <QApplication>
#include <QWidget>

using namespace Qt::StringLiterals;

QStringList FindWorkInHand()
{
    QStringList names;
    for (const QWidget* const widget : QApplication::allWidgets())
        if (const auto* const work = dynamic_cast<const ILongWork*>(widget))
            names += work->GetWorkInHand().remove(u"…"_s);
    names.removeAll(QString());
    names.removeDuplicates();
    names.sort(); // widgets have no order
    return names;
}
