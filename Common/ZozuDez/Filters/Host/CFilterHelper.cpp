#include "Common/ZozuDez/Filters/Host/CFilterHelper.h"

#include "Common/PlugIns/HelperProcess.h"
#include "Common/ZozuDez/Filters/Host/FilterJob.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

namespace orv {

namespace {

constexpr int LookEveryMs = 30;

} // namespace

CFilterHelper::CFilterHelper(const std::string& argument, int memory)
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return;
    m_answer = CPassedFile(ends[0]);
    const CPassedFile theirs(ends[1]);
    const auto start = [&](std::initializer_list<std::pair<int, int>> files) {
        return StartHelper("orv-filter", files, argument.c_str(), HelperErrors::AreDropped);
    };
    m_pid = memory < 0 ? start({{theirs.Get(), FilterJob::Answer}})
                       : start({{theirs.Get(), FilterJob::Answer}, {memory, FilterJob::Memory}});
}

CFilterHelper::~CFilterHelper()
{
    if (m_pid > 0)
        KillHelper(m_pid);
}

std::optional<QByteArray> CFilterHelper::Read(qsizetype most, const Progress& progress)
{
    QByteArray said;
    for (char part[4096]; m_pid > 0 && said.size() < most;) {
        pollfd event{m_answer.Get(), POLLIN, 0};
        if (poll(&event, 1, LookEveryMs) <= 0) {
            if (progress && !progress(0, 1))
                return {};
            continue;
        }
        const ssize_t count = read(m_answer.Get(), part, sizeof part);
        if (count == 0)
            break;
        if (count > 0)
            said.append(part, count);
    }
    return said;
}

} // namespace orv
