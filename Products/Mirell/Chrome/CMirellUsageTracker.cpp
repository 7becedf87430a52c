#include "Products/Mirell/Chrome/CMirellUsageTracker.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandActions.h"

#include <QLoggingCategory>

namespace {
Q_LOGGING_CATEGORY(logCommands, "orv.commands", QtInfoMsg)
}

QString CMirellUsageTracker::GetName(int command)
{
    static const QHash<int, QString> s_names
        = ReadCommandTable(QStringLiteral(":/%1/menus/names.json").arg(orv::ResourceLibrary::LanguageId()));
    return s_names.value(command, QString::number(command));
}

void CMirellUsageTracker::Note(int command)
{
    qCDebug(logCommands, "%s", qPrintable(GetName(command)));
}
