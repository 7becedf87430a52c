// What several files of this folder need around system calls.
#pragma once

#include "Common/Base/Result.h"

#include <fmt/format.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <string>
#include <utility>

namespace orv {

// "rename /a/b: No space left on device", with errno as the code.
inline tl::unexpected<Error> SystemFailure(const char* call, const std::string& path, int error = errno)
{
    return Failure(fmt::format("{} {}: {}", call, path, strerror(error)), error);
}

class CDescriptor { // closes itself
public:
    explicit CDescriptor(int descriptor = -1)
        : m_descriptor(descriptor)
    {
    }
    ~CDescriptor()
    {
        if (m_descriptor >= 0)
            close(m_descriptor);
    }
    CDescriptor(CDescriptor&& other) noexcept
        : m_descriptor(std::exchange(other.m_descriptor, -1))
    {
    }
    CDescriptor& operator=(CDescriptor&& other) noexcept
    {
        std::swap(m_descriptor, other.m_descriptor);
        return *this;
    }
    explicit operator bool() const { return m_descriptor >= 0; }
    [[nodiscard]] int Get() const { return m_descriptor; }
    int Release() { return std::exchange(m_descriptor, -1); }

private:
    int m_descriptor;
};

} // namespace orv
