// CZipWriter: writes a ZIP archive, whole or not at all.
//
//     CZipWriter zip;
//     zip.Add(u"instructions.xml"_s, document);
//     return zip.Write(path);
#pragma once

#include "Common/Base/Result.h"
#include "Common/Platform/Files.h"

#include <QByteArray>
#include <QString>

#include <vector>

struct zip;

namespace orv {

class CZipWriter {
public:
    // Compressed unless its name says that it is already.
    void Add(const QString& name, QByteArray bytes) { m_members.push_back({name, std::move(bytes), {}}); }
    void AddFile(const QString& name, const QString& path) { m_members.push_back({name, {}, path}); }

    [[nodiscard]] Result<QByteArray> ToBytes(const std::function<bool()>& isCancelled = {}) const; // ECANCELED
    // EEXIST when the name is taken and shall stay.
    Result<> Write(
        const QString& path, IfThere ifThere = IfThere::Replace, const std::function<bool()>& isCancelled = {}) const;
    // Of any size: not made in memory, and compressed as fast as it goes. The name must be free. The callback gets the
    // part that is done, up to 1, and false stops it (ECANCELED).
    Result<> WriteLarge(const QString& path, const std::function<bool(double part)>& progress = {}) const;

private:
    struct Member {
        QString name;
        QByteArray bytes;
        QString path; // that it comes from
    };
    Result<> AddMembers(zip* archive) const;

    std::vector<Member> m_members;
};

} // namespace orv
