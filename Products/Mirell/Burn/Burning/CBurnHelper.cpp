#include "Products/Mirell/Burn/Burning/CBurnHelper.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/HelperProcess.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <csignal>

using namespace Qt::StringLiterals;

namespace {

constexpr const char* Program = "orv-burn";

QByteArray Encode(const QString& word)
{
    return QByteArray::fromStdString(orv::ToFileBytes(word)).toPercentEncoding("/:");
}

QString Decode(const QByteArray& word)
{
    return orv::FromFileBytes(QByteArray::fromPercentEncoding(word).toStdString());
}

} // namespace

CBurnHelper::CBurnHelper()
{
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        return;
    m_pid = orv::StartHelper(
        Program, {{ends[1], STDIN_FILENO}, {ends[1], STDOUT_FILENO}}, nullptr, orv::HelperErrors::AreDropped);
    close(ends[1]);
    m_socket = ends[0];
}

CBurnHelper::~CBurnHelper()
{
    if (m_socket >= 0)
        close(m_socket); // it ends by itself
    if (m_pid > 0)
        orv::BuryHelper(m_pid);
}

bool CBurnHelper::IsInstalled()
{
    return orv::FileExists(orv::GetProgramFolder() + u'/' + QString::fromLatin1(Program));
}

orv::Result<QByteArray> CBurnHelper::ReadLine(const std::stop_token& quit)
{
    constexpr int LookEveryMs = 100;
    constexpr auto MostToEnd = std::chrono::minutes(3);
    const auto now = [] { return std::chrono::steady_clock::now(); };
    auto isStuckAfter = std::chrono::steady_clock::time_point::max();
    bool isStopped = false;
    while (true) {
        if (const qsizetype end = m_read.indexOf('\n'); end >= 0) {
            const QByteArray line = m_read.left(end);
            m_read.remove(0, end + 1);
            return line;
        }
        if (quit.stop_requested() && !std::exchange(isStopped, true)) {
            kill(m_pid, SIGTERM); // and wait: the drive has to end what it does
            isStuckAfter = now() + MostToEnd;
        } else if (now() > isStuckAfter) {
            kill(m_pid, SIGKILL); // the library can lock itself out while it ends
        }
        pollfd event{m_socket, POLLIN, 0};
        if (poll(&event, 1, LookEveryMs) <= 0) {
            if (whileWaiting)
                whileWaiting();
            continue;
        }
        char buffer[4096];
        const ssize_t count = read(m_socket, buffer, sizeof buffer);
        if (count > 0)
            m_read.append(buffer, count);
        else if (count == 0 || errno != EINTR)
            return isStopped ? orv::Failure("cancelled", ECANCELED)
                             : orv::Failure("the burning program has ended", EPIPE);
    }
}

orv::Result<> CBurnHelper::Run(const QStringList& command, const Answer& answer, const std::stop_token& quit)
{
    if (!IsRunning())
        return orv::Failure("the burning program can't be started", ENOENT);
    QByteArray line;
    for (const QString& word : command)
        line += (line.isEmpty() ? "" : " ") + Encode(word);
    line += '\n';
    for (qsizetype sent = 0; sent < line.size();) {
        const ssize_t count
            = send(m_socket, line.constData() + sent, static_cast<size_t>(line.size() - sent), MSG_NOSIGNAL);
        if (count < 0 && errno != EINTR)
            return orv::Failure("the burning program has ended", EPIPE);
        sent += std::max<ssize_t>(count, 0);
    }
    while (true) {
        const auto read = ReadLine(quit);
        if (!read)
            return tl::unexpected(read.error());
        QStringList words;
        for (const QByteArray& word : read->split(' '))
            words << Decode(word);
        if (words[0] == u"done")
            return {};
        if (words[0] == u"failed")
            return quit.stop_requested()
                ? orv::Failure("cancelled", ECANCELED)
                : orv::Failure(words.value(1).toStdString(), words.value(2) == u"full" ? ENOSPC : EIO);
        if (answer)
            answer(words);
    }
}

std::vector<BurnDrive> FindBurnDrives()
{
    std::vector<BurnDrive> drives;
    CBurnHelper helper;
    const auto asked = helper.Run({u"drives"_s}, [&](const QStringList& words) {
        if (words[0] == u"drive")
            drives.push_back({words.value(1), words.value(2)});
    });
    if (!asked)
        qWarning("burners aren't found: %s", asked.error().message.c_str());
    return drives;
}

orv::Result<BurnMedium> LookAtMedium(const QString& address)
{
    BurnMedium medium;
    CBurnHelper helper;
    const auto looked = helper.Run({u"look"_s, address}, [&](const QStringList& words) {
        if (words[0] != u"medium")
            return;
        using enum BurnMedium::State;
        medium.kind = words.value(1);
        const QString& state = words.value(2);
        medium.state = state == u"blank" ? Blank
            : state == u"appendable"     ? Appendable
            : state == u"closed"         ? Closed
                                         : None;
        medium.freeBytes = words.value(3).toULongLong();
    });
    return looked ? orv::Result<BurnMedium>(medium) : tl::unexpected(looked.error());
}

orv::Result<std::vector<DiscEntry>> ListDisc(const QString& address, const std::stop_token& quit)
{
    std::vector<DiscEntry> entries;
    CBurnHelper helper;
    auto listed = helper.Run({u"target"_s, address});
    if (listed)
        listed = helper.Run(
            {u"list"_s},
            [&](const QStringList& words) {
                if (words[0] == u"entry")
                    entries.push_back({words.value(1).mid(1), words.value(2).toLatin1()});
            },
            quit);
    return listed ? orv::Result<std::vector<DiscEntry>>(std::move(entries)) : tl::unexpected(listed.error());
}
