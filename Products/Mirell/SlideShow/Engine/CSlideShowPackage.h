// CSlideShowPackage: blocks of bytes at the end of a program: a slide show that runs by itself carries its pictures so.
//
//     the program | block | block | … | directory | offset of the directory | 8 bytes that mark it
//
// All numbers have 32 bits, the lowest byte first, so a package ends at 4 GB. A copy that isn't finished has no
// directory. EFBIG: the show would be too large. One thread writes; any may read.
#pragma once

#include "Common/Base/Result.h"

#include <QByteArray>
#include <QString>

#include <memory>
#include <vector>

class QFile;

class CSlideShowPackage {
public:
    struct OffsetEntry {
        QByteArray name;
        uint32_t offset = 0, size = 0;
    };

    CSlideShowPackage();
    ~CSlideShowPackage();

    enum class Mode { Read, Write };
    [[nodiscard]] orv::Result<> Open(const QString& path, Mode mode); // without a directory: no blocks yet
    [[nodiscard]] const std::vector<OffsetEntry>& GetEntries() const { return m_entries; }
    [[nodiscard]] orv::Result<QByteArray> Read(const OffsetEntry& entry) const;

    // Before the block with this index; any other one adds to the end. After a failure nothing more is taken.
    [[nodiscard]] orv::Result<> AddData(int index, const QByteArray& name, QByteArrayView data);
    [[nodiscard]] orv::Result<> AddFile(int index, const QByteArray& name, const QString& path);
    [[nodiscard]] orv::Result<> Finish(); // writes the directory and closes the file

private:
    [[nodiscard]] orv::Result<> ReadDirectory();
    [[nodiscard]] orv::Result<> MakeRoom(int& index, const QByteArray& name, qint64 size);
    [[nodiscard]] orv::Result<> Fail(const QString& message, int code = -1);
    [[nodiscard]] orv::Result<> FailAs(const QFile& file);
    [[nodiscard]] qint64 GetDataEnd() const;

    QString m_path;
    std::unique_ptr<QFile> m_file;
    std::vector<OffsetEntry> m_entries; // in the order of the file
    qint64 m_dataStart = 0;
    bool m_hasFailed = false;
};
