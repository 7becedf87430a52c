#include "tray/Hub/LoggingService.h"

#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

namespace {

const QString s_name = u"MirellTovrin Hemlar"_s;

QString GetLogFile(const QDateTime& time)
{
    return orv::LocalDataPath(u"Orv Systems/Logs/250Hemlar/"_s) + s_name + time.toString(u"yyyyMMdd"_s) + u".log"_s;
}

} // namespace

LoggingService::LoggingService(std::function<void(const QString&)> tell)
    : m_tell(std::move(tell))
    , m_isOn(orv::RegKey(orv::RegRoot::User, orv::TrayKey().Path()).GetDWORD(u"logEnabled"_s, 0) != 0)
{
    if (!m_isOn)
        return;
    m_thread = std::jthread([this](const std::stop_token& quit) { Write(quit); });
    Log(s_name, u"Start up"_s);
}

LoggingService::~LoggingService()
{
    Log(s_name, u"Shut Down"_s);
}

void LoggingService::Log(const QString& source, const QString& message)
{
    if (!m_isOn)
        return;
    const QDateTime now = QDateTime::currentDateTime();
    const QString line = now.toString(u"yyyy/MM/dd HH:mm:ss"_s) + u", "_s + source + u", "_s + message + u" \r\n "_s;
    const std::lock_guard guard(m_lock);
    m_lines.emplace_back(GetLogFile(now), line);
    m_news.notify_all();
}

void LoggingService::Write(const std::stop_token& quit)
{
    bool hasTold = false;
    std::unique_lock guard(m_lock);
    while (m_news.wait(guard, quit, [this] { return !m_lines.empty(); })) {
        const auto [path, line] = m_lines.front();
        m_lines.pop_front();
        guard.unlock();
        const orv::Result<> folder = orv::CreateFolders(orv::GetParentPath(path));
        const auto file = orv::OpenFile(path, QIODevice::WriteOnly | QIODevice::Append);
        const bool isWritten = file && (*file)->write(line.toUtf8()) >= 0 && (*file)->flush(); // the disk may be full
        if (!isWritten && !std::exchange(hasTold, true))
            m_tell(file ? (*file)->errorString()
                        : QString::fromStdString((folder ? file.error() : folder.error()).message));
        guard.lock();
    }
}
