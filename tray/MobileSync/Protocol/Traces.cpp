#include "tray/MobileSync/Protocol/Traces.h"

#include "Common/Platform/Files.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/FileLog.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

Q_LOGGING_CATEGORY(logPhone, "orv.phone", QtInfoMsg)

uint32_t GetMobileSyncDebugLevel()
{
    return orv::RegKey(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\MobileSyncTesting"_s)
        .GetDWORD(u"ShowDebugging"_s, 0);
}

void ApplyMobileSyncDebugLevel()
{
    const_cast<QLoggingCategory&>(logPhone()).setEnabled(QtDebugMsg, GetMobileSyncDebugLevel() > 0);
}

QString MakeMobileSyncLogPath(uint64_t connection, const char* direction)
{
    if (GetMobileSyncDebugLevel() < 2)
        return {};
    return orv::GetLogPath(
        u"Tovrin_MobileSync_%1_%2_%3.log"_s.arg(connection, 8, 10, QChar(u'0'))
            .arg(QDateTime::currentDateTime().toString(u"yyyyMMdd-HHmmsszzz"_s), QLatin1String(direction)));
}

void AppendToLogFile(const QString& path, QByteArrayView bytes)
{
    if (path.isEmpty() || !orv::CreateFolders(orv::GetParentPath(path)))
        return;
    if (const auto file = orv::OpenFile(path, QIODevice::WriteOnly | QIODevice::Append))
        (*file)->write(bytes.data(), bytes.size());
}
