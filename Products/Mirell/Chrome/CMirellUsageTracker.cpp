#include "Products/Mirell/Chrome/CMirellUsageTracker.h"

#include "Products/Mirell/Chrome/Menus.h"

#include <QJsonObject>
#include <QLoggingCategory>

namespace {
Q_LOGGING_CATEGORY(logCommands, "orv.commands", QtInfoMsg)
}

QString CMirellUsageTracker::GetName(int command)
{
    static const QJsonObject s_names = ReadMenuTable(QStringLiteral("names"));
    return s_names[QString::number(command)].toString(QString::number(command));
}

void CMirellUsageTracker::Note(int command)
{
    qCDebug(logCommands, "%s", qPrintable(GetName(command)));
}
