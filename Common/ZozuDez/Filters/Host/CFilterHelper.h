// CFilterHelper: a process of orv-filter, and what it says. It ends with this object, whatever it is doing.
#pragma once

#include "Common/PlugIns/Worker/CPacket.h"
#include "Common/Threads/Parallel.h"

#include <QByteArray>

#include <optional>

namespace orv {

class CFilterHelper {
public:
    explicit CFilterHelper(const std::string& argument, int memory = -1); // of a FilterJob
    ~CFilterHelper();
    CFilterHelper(const CFilterHelper&) = delete;
    CFilterHelper& operator=(const CFilterHelper&) = delete;

    // Until it has said that much, or ends. Nothing when `progress` stopped it.
    [[nodiscard]] std::optional<QByteArray> Read(qsizetype most, const Progress& progress = {});

private:
    CPassedFile m_answer;
    pid_t m_pid = 0;
};

} // namespace orv
