// SHA-256 checksums of files, and the list of them that lies beside a backup: sha256sum -c reads it, too.
#pragma once

#include "Common/Base/Result.h"

#include <QByteArray>
#include <QString>

#include <functional>
#include <map>
#include <memory>
#include <optional>

struct evp_md_ctx_st;

namespace orv {

class CSha256 {
public:
    CSha256();
    void Add(QByteArrayView bytes);
    [[nodiscard]] QByteArray Finish(); // 32 bytes; begins anew

private:
    std::unique_ptr<evp_md_ctx_st, void (*)(evp_md_ctx_st*)> m_state;
};

// The callback gets the bytes since the last call; false stops it (ECANCELED).
using BytesDone = std::function<bool(uint64_t bytes)>;
[[nodiscard]] Result<QByteArray> HashFile(const QString& path, const BytesDone& done = {});

class ChecksumList {
public:
    // Paths are those below the folder of the list.
    void Set(const QString& path, QByteArray sum) { m_sums[path] = std::move(sum); }
    void Remove(const QString& path) { m_sums.erase(path); }
    [[nodiscard]] std::optional<QByteArray> Find(const QString& path) const;

    [[nodiscard]] QByteArray ToBytes() const;
    static Result<ChecksumList> FromBytes(QByteArrayView bytes);

private:
    std::map<QString, QByteArray> m_sums;
};

} // namespace orv
