#include "Common/ThemeLib/LongWork.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"

#include <QApplication>
#include <QWidget>

using namespace Qt::StringLiterals;

// Has one value for each, by its name: several programs may note theirs at the same moment.
static orv::RegKey CutOffWorkKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\CutOffWork"_s};
}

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

void NoteCutOffWork(const QStringList& works)
{
    for (const QString& work : works)
        if (!work.isEmpty())
            CutOffWorkKey().SetDWORD(work, 1);
}

QStringList GetCutOffWork()
{
    return CutOffWorkKey().EnumValues();
}

void ForgetCutOffWork(const QStringList& works)
{
    for (const QString& work : works)
        CutOffWorkKey().DeleteValue(work);
}
