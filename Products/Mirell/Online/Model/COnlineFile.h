// The binary form of the online files: numbers with the lowest byte first, texts with their length.
#pragma once

#include "Common/Base/Result.h"

#include <QByteArray>
#include <QString>

#include <cstdint>

class COnlineFileWriter {
public:
    COnlineFileWriter& Put(int32_t number);
    COnlineFileWriter& Put(uint32_t number) { return Put(int32_t(number)); }
    COnlineFileWriter& Put(const QString& text);
    COnlineFileWriter& Put(const QByteArray& bytes); // without their length
    [[nodiscard]] const QByteArray& GetBytes() const { return m_bytes; }

private:
    QByteArray m_bytes;
};

// Replaces the file whole, and makes its folder. Reading: a missing file is empty.
[[nodiscard]] orv::Result<> WriteOnlineFile(const QString& path, const QByteArray& bytes);
[[nodiscard]] orv::Result<QByteArray> ReadOnlineFile(const QString& path);
// The lists of all accounts, to another work folder. None is missing there, or none has gone.
[[nodiscard]] orv::Result<> MoveOnlineFiles(const QString& from, const QString& to);

// Whatever lies beyond the end is 0 or empty, and the reader is broken from then on.
class COnlineFileReader {
public:
    explicit COnlineFileReader(QByteArray bytes)
        : m_bytes(std::move(bytes))
    {
    }
    [[nodiscard]] int32_t GetNumber();
    [[nodiscard]] QString GetText();
    [[nodiscard]] QByteArray GetBytes(uint64_t count);
    [[nodiscard]] bool IsBroken() const { return m_isBroken; }

private:
    QByteArray m_bytes;
    qsizetype m_at = 0;
    bool m_isBroken = false;
};
