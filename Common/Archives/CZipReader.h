// CZipReader: the members of a ZIP archive, read into memory.
//
//     CZipReader zip;
//     if (auto opened = zip.Open(path); !opened) ...
//     for (const CZipReader::Member& member : zip.GetMembers())
//         const Result<QByteArray> bytes = zip.Read(member, 1 << 20);
//
// An archive may come from anybody: nothing is ever written under a name that it gives, and what a member says of its
// size isn't believed. One thread uses a reader.
#pragma once

#include "Common/Base/Result.h"

#include <QByteArray>
#include <QString>

#include <functional>
#include <memory>
#include <vector>

struct zip;

namespace orv {

class CZipReader {
public:
    CZipReader() = default;

    static constexpr int MostMembers = 10'000;
    Result<> Open(const QString& path, int mostMembers = MostMembers);
    Result<> Open(const QByteArray& archive, int mostMembers = MostMembers); // one that lies in memory

    struct Member {
        QString name; // behind the last slash or backslash; empty for a folder
        uint64_t index = 0;
        uint64_t size = 0; // as the archive says
        bool isLink = false;
    };
    [[nodiscard]] const std::vector<Member>& GetMembers() const { return m_members; }
    [[nodiscard]] const Member* Find(QStringView name) const; // letter case doesn't count

    // EFBIG when it has more bytes, whatever it says.
    [[nodiscard]] Result<QByteArray> Read(const Member& member, uint64_t mostBytes) const;
    // Into a new file of the caller's choice. EFBIG when it has more bytes than it said. The callback gets the bytes
    // since the last call; false stops it (ECANCELED).
    Result<> Extract(
        const Member& member, const QString& path, const std::function<bool(uint64_t bytes)>& done = {}) const;

private:
    struct Closer {
        void operator()(zip* archive) const;
    };
    Result<> List(int mostMembers);

    QByteArray m_bytes; // of an archive in memory
    std::unique_ptr<zip, Closer> m_archive;
    std::vector<Member> m_members;
};

} // namespace orv
