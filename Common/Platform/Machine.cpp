#include "Common/Platform/Machine.h"

#include "Common/Platform/Files.h"

#include <QSysInfo>

#include <sched.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// The text behind "name:" of the system's files.
QString FindLine(const QString& path, QByteArrayView name)
{
    if (const Result<QByteArray> text = ReadWholeFile(path))
        for (const QByteArray& line : text->split('\n'))
            if (line.startsWith(name))
                return QString::fromUtf8(line.mid(line.indexOf(':') + 1)).trimmed();
    return {};
}

uint64_t KilobytesIn(const QString& path, QByteArrayView name)
{
    return FindLine(path, name).section(u' ', 0, 0).toULongLong() << 10;
}

} // namespace

MachineFacts GetMachineFacts()
{
    return {QSysInfo::prettyProductName() + u", "_s + QSysInfo::kernelVersion(),
        FindLine(u"/proc/cpuinfo"_s, "model name"), GetProcessorCount(), KilobytesIn(u"/proc/meminfo"_s, "MemTotal"),
        KilobytesIn(u"/proc/meminfo"_s, "MemAvailable")};
}

int GetProcessorCount()
{
    static const int count = [] {
        cpu_set_t allowed;
        return sched_getaffinity(0, sizeof allowed, &allowed) == 0 ? CPU_COUNT(&allowed) : 1;
    }();
    return count;
}

uint64_t GetOwnMemoryUse()
{
    return KilobytesIn(u"/proc/self/status"_s, "VmRSS");
}

} // namespace orv
