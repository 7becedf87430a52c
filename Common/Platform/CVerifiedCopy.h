// CVerifiedCopy: new files with the same contents in several places, of which only those appear that the disk gives
// back as they were written.
//
//     CVerifiedCopy copy({backup, picture});                  the last one appears last
//     if (auto begun = copy.Open(); !begun) return begun;
//     copy.Write(bytes) ...                                   all of the source, read once
//     return copy.Commit(modified, goOn);                     without it nothing is left
//
// Commit may run on another thread than the rest: it waits for the disks.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Base/Values.h"

#include <QByteArrayView>
#include <QStringList>

#include <functional>
#include <memory>
#include <vector>

namespace orv {

class CFileReplacement;

// Tells contents apart, and whether a disk has changed them; no protection against people who mean harm.
struct ContentHash {
    uint64_t high = 0, low = 0;

    bool operator==(const ContentHash&) const = default;
};

class CContentHasher {
public:
    CContentHasher();
    ~CContentHasher();
    CContentHasher(CContentHasher&&) noexcept;

    void Add(QByteArrayView bytes);
    [[nodiscard]] ContentHash Get() const;

private:
    struct State;
    std::unique_ptr<State> m_state;
};

// What the disk has, not what the system still remembers of it; the file is first written out. `goOn` is asked now and
// then, and ends it with ECANCELED.
[[nodiscard]] Result<ContentHash> HashFileOnDisk(const QString& path, const std::function<bool()>& goOn = {});

class CVerifiedCopy {
public:
    explicit CVerifiedCopy(const QStringList& targets); // whose folders are there
    ~CVerifiedCopy();                                   // takes back what wasn't committed

    Result<> Open();
    Result<> Write(QByteArrayView bytes);

    void TakePropertiesFrom(const QString& path); // rights and attributes; before Open()
    // For targets that may be there: called for each when its copy is verified, as the moment to put the old file
    // aside. A failure ends the copy.
    void BeforeAppearing(std::function<Result<>(const QString& target)> step) { m_beforeAppearing = std::move(step); }

    // Fails with EEXIST when a name is taken meanwhile, and with EBADMSG when a disk gives other bytes back. After a
    // failure none of the files is there.
    Result<> Commit(FileTime modified, const std::function<bool()>& goOn = {});

    [[nodiscard]] ContentHash GetHash() const { return m_hasher.Get(); }
    [[nodiscard]] QStringList GetTemporaryPaths() const; // while they are written

private:
    QStringList m_targets;
    std::vector<std::unique_ptr<CFileReplacement>> m_files;
    CContentHasher m_hasher;
    std::function<Result<>(const QString&)> m_beforeAppearing;
};

} // namespace orv
