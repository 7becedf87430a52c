#include "Common/Utils/FileLog.h"

#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Machine.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"

#include <atomic>
#include <mutex>
#include <set>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

std::atomic<int> s_switch = -1; // not read yet

int ReadSwitch()
{
    for (const QString& path :
        {u"Software\\Orv Systems\\Mirell Hemlar 2022\\ProgramLog"_s, u"Software\\Orv Systems\\ProgramLog"_s})
        if (const RegKey key(RegRoot::User, path); key.QueryValue(u"WillLog"_s))
            return key.GetDWORD(u"WillLog"_s, 0) != 0;
    return 0;
}

QString Header()
{
    const MachineFacts machine = GetMachineFacts();
    return u"\nOS:\n%1\nCPU:\n\tDevice:\t%2\n\tCores:\t%3\nRAM:\n\tIn Use:\t%4%\tTotal:\t%5 MB\tAvail:\t%6 MB\n"_s
        .arg(machine.system, machine.processor)
        .arg(machine.processorCount)
        .arg(machine.memoryTotal ? 100 - machine.memoryFree * 100 / machine.memoryTotal : 0)
        .arg(machine.memoryTotal >> 20)
        .arg(machine.memoryFree >> 20);
}

} // namespace

void SetProgramLog(bool on)
{
    s_switch = on;
}

bool IsProgramLogOn()
{
    if (s_switch < 0)
        s_switch = ReadSwitch();
    return s_switch > 0;
}

QString GetLogPath(const QString& fileName)
{
    return LocalDataPath(u"Orv Systems/Logs/250Hemlar/"_s + fileName);
}

void WriteFileLog(const QString& path, const QString& text)
{
    if (!IsProgramLogOn())
        return;
    static std::mutex lock;
    static std::set<QString> begun; // files that have this run's header
    std::lock_guard guard(lock);
    QByteArray entry = text.toUtf8() + "\r\n";
    if (!begun.contains(path)) {
        if (!CreateFolders(GetParentPath(path)))
            return;
        entry.prepend(Header().toUtf8() + "\r\n");
    }
    // Opened for each entry and written at once: whole after a crash, and several programs may share it.
    const auto file = OpenFile(path, QIODevice::WriteOnly | QIODevice::Append | QIODevice::Unbuffered);
    if (file && (*file)->write(entry) == entry.size())
        begun.insert(path);
}

} // namespace orv
