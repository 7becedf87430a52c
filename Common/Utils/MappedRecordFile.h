// MappedRecordFile: makes record files and reads their records in place. See CachedRecordFile for changing them.
#pragma once

#include "Common/Utils/CachedRecordFile.h"

namespace orv {

class MappedRecordFile {
public:
    // An empty file that takes the place of whatever has the name.
    static RecordResult Create(const QString& path, int userHeaderSize, uint64_t magic = RecordFile::DefaultMagic);

    RecordResult Open(const QString& path, uint64_t magic = RecordFile::DefaultMagic);

    // The payload lies in the file: it can be read as long as this object is open.
    RecordResult ReadRecord(int number, std::span<const char>& payload, uint32_t& tag) const;

private:
    [[nodiscard]] std::span<const char> At(int64_t offset, int64_t length) const; // empty beyond the end
    template<typename T>
    [[nodiscard]] std::optional<T> Copy(int64_t offset) const;

    std::unique_ptr<QFile> m_file;
    std::span<const char> m_bytes;
};

} // namespace orv
