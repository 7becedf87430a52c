#include "Common/Codecs/Archive/CArchive.h"

#include <archive.h>
#include <archive_entry.h>

#include <algorithm>
#include <array>
#include <clocale>
#include <cstdio>
#include <cstring>
#include <vector>

namespace orv {

namespace {

// Some ZIP files tell a length only behind the member, or in the list at their end, which a cut one has lost.
constexpr uint64_t MostUntold = uint64_t(4) << 30;

// One reading of the archive from its beginning.
class CPass {
public:
    explicit CPass(const orv_input& input)
        : m_input(input)
        , m_archive(archive_read_new(), archive_read_free)
    {
    }

    int Begin()
    {
        archive* const reader = m_archive.get();
        // Not "all": some filters would start programs.
        for (const auto filter :
            {archive_read_support_filter_gzip, archive_read_support_filter_bzip2, archive_read_support_filter_compress,
                archive_read_support_filter_lzma, archive_read_support_filter_xz, archive_read_support_filter_zstd})
            filter(reader);
        for (const auto format : {archive_read_support_format_7zip, archive_read_support_format_rar,
                 archive_read_support_format_rar5, archive_read_support_format_tar, archive_read_support_format_lha,
                 archive_read_support_format_cab, archive_read_support_format_zip})
            format(reader);
        archive_read_set_callback_data(reader, this);
        archive_read_set_read_callback(
            reader, [](archive*, void* self, const void** bytes) { return static_cast<CPass*>(self)->Read(bytes); });
        archive_read_set_skip_callback(
            reader, [](archive*, void* self, la_int64_t count) { return static_cast<CPass*>(self)->Skip(count); });
        archive_read_set_seek_callback(reader, [](archive*, void* self, la_int64_t offset, int whence) {
            return static_cast<CPass*>(self)->Seek(offset, whence);
        });
        return archive_read_open1(reader) == ARCHIVE_OK ? ORV_OK : ORV_E_FORMAT;
    }

    // ORV_E_NO_PAGE at the end.
    int Next(archive_entry*& entry)
    {
        for (;;) {
            const int result = archive_read_next_header(m_archive.get(), &entry);
            if (result == ARCHIVE_EOF)
                return ORV_E_NO_PAGE;
            if (result == ARCHIVE_OK || result == ARCHIVE_WARN)
                return ORV_OK;
            if (result == ARCHIVE_RETRY)
                continue;
            return archive_read_has_encrypted_entries(m_archive.get()) > 0 ? ORV_E_UNSUPPORTED : ORV_E_DAMAGED;
        }
    }

    int Copy(archive_entry* entry, const CMemberWriter& writer, uint32_t done, uint32_t total)
    {
        if (archive_entry_is_encrypted(entry))
            return ORV_E_UNSUPPORTED;
        for (;;) {
            const void* bytes = nullptr;
            size_t count = 0;
            la_int64_t offset = 0;
            const int result = archive_read_data_block(m_archive.get(), &bytes, &count, &offset);
            if (result == ARCHIVE_EOF)
                return ORV_OK;
            if (result != ARCHIVE_OK && result != ARCHIVE_WARN)
                return ORV_E_DAMAGED;
            if (const int written = writer.Write(bytes, count, uint64_t(offset), done, total))
                return written;
        }
    }

    // A damaged member counts as far as it goes.
    int Measure(uint64_t& length, const orv_progress& progress)
    {
        const void* bytes = nullptr;
        size_t count = 0;
        la_int64_t offset = 0;
        while (length < MostUntold && archive_read_data_block(m_archive.get(), &bytes, &count, &offset) == ARCHIVE_OK) {
            length = uint64_t(offset) + count;
            if (!progress.step(progress.ctx, 0, 0))
                return ORV_E_CANCELLED;
        }
        return ORV_OK;
    }

    // The library tells only of damage.
    [[nodiscard]] bool HasLostDisk() const { return m_hasLostDisk; }

private:
    la_ssize_t Read(const void** bytes)
    {
        const int64_t got = m_input.read_at(m_input.ctx, m_position, m_block.data(), m_block.size());
        m_hasLostDisk |= got < 0;
        *bytes = m_block.data();
        m_position += uint64_t(std::max<int64_t>(got, 0));
        return got;
    }
    la_int64_t Skip(la_int64_t count)
    {
        const uint64_t skipped
            = std::min(uint64_t(std::max<la_int64_t>(count, 0)), m_input.total - std::min(m_position, m_input.total));
        m_position += skipped;
        return la_int64_t(skipped);
    }
    la_int64_t Seek(la_int64_t offset, int whence)
    {
        const int64_t base = whence == SEEK_SET ? 0 : int64_t(whence == SEEK_CUR ? m_position : m_input.total);
        if (offset < -base)
            return ARCHIVE_FATAL;
        m_position = uint64_t(base + offset);
        return la_int64_t(m_position);
    }

    const orv_input& m_input;
    uint64_t m_position = 0;
    bool m_hasLostDisk = false;
    std::vector<uint8_t> m_block = std::vector<uint8_t>(256 << 10);
    std::unique_ptr<archive, int (*)(archive*)> m_archive;
};

bool IsLink(archive_entry* entry)
{
    return archive_entry_filetype(entry) == AE_IFLNK || archive_entry_hardlink(entry);
}

uint64_t LengthOf(archive_entry* entry)
{
    return archive_entry_size_is_set(entry) ? uint64_t(std::max<la_int64_t>(archive_entry_size(entry), 0)) : 0;
}

class CStreamArchive : public CArchive {
public:
    explicit CStreamArchive(const orv_input& input)
        : m_input(input)
    {
    }

    int List(const Each& each, uint32_t& flags, const orv_progress& progress) override
    {
        flags = 0;
        CPass pass(m_input);
        int result = pass.Begin();
        for (uint32_t count = 0; result == ORV_OK; ++count) {
            archive_entry* entry = nullptr;
            result = pass.Next(entry);
            if (result == ORV_E_NO_PAGE)
                return ORV_OK;
            if (result == ORV_E_DAMAGED && count > 0) { // what stands before can be read all the same
                flags |= ORV_A_DAMAGED;
                return ORV_OK;
            }
            if (result != ORV_OK)
                break;
            const auto kind = archive_entry_filetype(entry);
            const char* path = archive_entry_pathname(entry);
            if (!path)
                path = archive_entry_pathname_utf8(entry);
            orv_member member{};
            member.size = sizeof member;
            member.path = path ? path : "";
            member.length = LengthOf(entry);
            if (kind == AE_IFREG && !archive_entry_size_is_set(entry))
                result = pass.Measure(member.length, progress);
            member.modified = archive_entry_mtime_is_set(entry) ? int64_t(archive_entry_mtime(entry)) : 0;
            member.flags = (kind == AE_IFDIR ? ORV_M_FOLDER : 0)
                | (archive_entry_is_encrypted(entry) ? ORV_M_ENCRYPTED : 0)
                | (IsLink(entry) || (kind != AE_IFDIR && kind != AE_IFREG && kind != 0) ? ORV_M_LINK : 0);
            if (!each(member))
                return ORV_OK;
            if (!progress.step(progress.ctx, count, 0))
                return ORV_E_CANCELLED;
        }
        return result;
    }

    int Extract(uint32_t member, const char*, const orv_output& to, const orv_progress& progress) override
    {
        CPass pass(m_input);
        int result = pass.Begin();
        archive_entry* entry = nullptr;
        for (uint32_t i = 0; result == ORV_OK && i <= member; ++i) {
            result = pass.Next(entry);
            if (!progress.step(progress.ctx, 0, 0))
                return ORV_E_CANCELLED;
        }
        if (result != ORV_OK)
            return result;
        const uint64_t length = archive_entry_size_is_set(entry) ? LengthOf(entry) : MostUntold;
        return pass.Copy(entry, {to, 0, length, progress}, 0, 0);
    }

    int ExtractAll(const uint64_t* offsets, const orv_output& to, const orv_progress& progress) override
    {
        CPass pass(m_input);
        int result = pass.Begin();
        uint32_t count = 0; // offsets rise; the last one is that of the marks
        while (offsets[count + 1] != UINT64_MAX)
            ++count;
        for (uint32_t i = 0; result == ORV_OK && i < count; ++i) {
            archive_entry* entry = nullptr;
            result = pass.Next(entry);
            if (result != ORV_OK)
                break;
            const int copied = pass.Copy(entry, {to, offsets[i], offsets[i + 1] - offsets[i], progress}, i, count);
            if (copied == ORV_E_CANCELLED || copied == ORV_E_IO)
                return copied;
            if (copied != ORV_OK && pass.HasLostDisk())
                return ORV_E_IO;
            const uint8_t mark = copied == ORV_OK ? 1 : 2;
            if (to.write_at(to.ctx, offsets[count] + i, &mark, 1) != 1)
                return ORV_E_IO;
            if (!progress.step(progress.ctx, i + 1, count))
                return ORV_E_CANCELLED;
        }
        return pass.HasLostDisk() ? int(ORV_E_IO) : result;
    }

private:
    const orv_input& m_input;
};

} // namespace

extern "C" __attribute__((visibility("default"))) int orv_open_stream(
    const orv_input& input, std::unique_ptr<CArchive>& archive)
{
    std::setlocale(LC_CTYPE, "C.UTF-8"); // some formats keep names in UTF-16, and the library asks this what we want
    CPass pass(input);
    if (const int result = pass.Begin())
        return result;
    archive = std::make_unique<CStreamArchive>(input);
    return ORV_OK;
}

} // namespace orv
