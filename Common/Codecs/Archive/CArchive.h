// CArchive: one open archive inside the module. ZIP files go through libzip, which reaches and changes single members;
// all others through libarchive, which reads them from the beginning to the end and has a module of its own (Streams).
#pragma once

#include "Common/Codecs/orv_archive.h"

#include <functional>
#include <memory>
#include <span>
#include <string>

namespace orv {

class CArchive {
public:
    virtual ~CArchive() = default;

    using Each = std::function<bool(const orv_member&)>;
    virtual int List(const Each& each, uint32_t& flags, const orv_progress& progress) = 0;
    virtual int Extract(uint32_t member, const char* password, const orv_output& to, const orv_progress& progress) = 0;
    virtual int ExtractAll(const uint64_t* offsets, const orv_output& to, const orv_progress& progress) = 0;
};

// An orv_result.
int OpenZip(const orv_input& input, std::unique_ptr<CArchive>& archive);

// `old` may be null.
int RewriteZip(const orv_input* old, std::span<const orv_change> changes, const char* password, const orv_output& to,
    const orv_progress& progress);

// Writes a member block by block, and no byte beyond what the archive has said of it.
class CMemberWriter {
public:
    CMemberWriter(const orv_output& to, uint64_t offset, uint64_t length, const orv_progress& progress)
        : m_to(to)
        , m_offset(offset)
        , m_length(length)
        , m_progress(progress)
    {
    }

    int Write(const void* bytes, uint64_t count, uint64_t at, uint32_t done, uint32_t total) const
    {
        if (at > m_length || count > m_length - at)
            return ORV_E_DAMAGED;
        if (count > 0 && m_to.write_at(m_to.ctx, m_offset + at, bytes, count) != int64_t(count))
            return ORV_E_IO;
        return m_progress.step(m_progress.ctx, done, total) ? ORV_OK : ORV_E_CANCELLED;
    }

private:
    const orv_output& m_to;
    const uint64_t m_offset, m_length;
    const orv_progress& m_progress;
};

} // namespace orv
