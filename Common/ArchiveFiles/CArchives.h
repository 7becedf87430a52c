// CArchives: what lies in archives, by path: "/home/ann/trip.zip/rome/a.jpg". An archive in an archive counts too.
//
// Once a program has called Start, everything that reads files reads these as well (Platform/ContainedFiles.h). Any
// thread may call everything.
#pragma once

#include "Common/ArchiveFiles/CArchiveFile.h"
#include "Common/Platform/ContainedFiles.h"

#include <chrono>
#include <list>
#include <map>
#include <span>

namespace orv {

class CArchives : public IContainedFiles {
public:
    static CArchives& Get();
    static void Start();

    [[nodiscard]] static bool IsArchiveName(QStringView name);
    // The archive that holds the path, the innermost of several: names and the disk decide. Empty: none. An archive
    // isn't held by itself.
    [[nodiscard]] QString FindArchiveOf(const QString& path);

    // There was more in it than can be seen: it was cut, for example.
    [[nodiscard]] bool IsDamaged(const QString& archive);

    bool Has(const QString& path) override;
    Result<FileInfo> GetInfo(const QString& path) override;
    Result<std::vector<Child>> List(const QString& path) override;
    Result<std::unique_ptr<QFile>> Open(const QString& path) override;
    Result<> Read(const QString& path, const Take& take) override;
    [[nodiscard]] bool IsSecret(const QString& path) override;

    // ZIP files only: the others can be read and no more.
    [[nodiscard]] static bool CanWriteFormat(const QString& archive);
    using Progress = std::function<bool(uint64_t done, uint64_t total)>;
    // The archive is written anew and takes the place of the old one when it is whole. One that lies in another archive
    // changes that one, too.
    Result<> Apply(const QString& archive, std::span<const ContainedChange> changes, const Progress& progress = {});
    // A new one, with AES-256 when there is a password. EEXIST when the name is taken.
    Result<> Create(const QString& archive, std::span<const ContainedChange> changes, const QString& password,
        const Progress& progress = {});

    // Passwords live in memory, and only as long as the program.
    [[nodiscard]] bool NeedsPassword(const QString& archive); // has secrets, and none is known that opens them
    // Its own name, or that of a file in it that needs another password than those that are known.
    [[nodiscard]] QString GetNameOfSecret(const QString& archive);
    // False: the wrong one. A film may have to be read to its end for that.
    [[nodiscard]] bool SetPassword(
        const QString& archive, const QString& password, const PlugInProgress& progress = {});
    [[nodiscard]] QStringList GetPasswords(const QString& archive); // mostly one; the last one comes first

    // What lies below this folder never gets on a disk in the clear, and is forgotten on the spot.
    void SetSecretFolder(const QString& folder);
    void ForgetBelow(const QString& folder); // contents and passwords
    void OnRenamed(const QString& oldPath, const QString& newPath);

private:
    using Clock = std::chrono::steady_clock;

    struct Place {
        std::shared_ptr<CArchiveFile> archive;
        QString path; // of the archive
        int node = -1;
    };
    enum class LastArchive { IsFile, IsEntered };
    Result<Place> Find(const QString& path, LastArchive last = LastArchive::IsFile);
    Result<std::shared_ptr<CArchiveFile>> OpenOnDisk(const QString& path);
    Result<std::shared_ptr<CArchiveFile>> OpenNested(const Place& place, const QString& path);
    std::shared_ptr<CArchiveFile> Remember(const QString& path, std::shared_ptr<CArchiveFile> archive,
        const FileInfo& info, const std::shared_ptr<CArchiveFile>& holder);
    Result<std::unique_ptr<QFile>> ReadMember(const Place& place);
    Result<> Write(const std::shared_ptr<CArchiveFile>& old, std::span<const ContainedChange> changes,
        const QString& password, int target, const Progress& progress);

    struct Known {
        QString path;
        std::shared_ptr<CArchiveFile> archive;
        FileInfo info;                      // as the file on the disk was
        std::weak_ptr<CArchiveFile> holder; // of one in an archive
        Clock::time_point lastUse = Clock::now();
        bool hasFailed = false;
    };
    std::shared_ptr<CArchiveFile> FindKnown(const std::function<bool(const Known&)>& suits);
    Result<std::shared_ptr<CArchiveFile>> Load(std::shared_ptr<CArchiveFile> archive);
    void LetGoOfUnused();                       // works until there is none
    std::mutex m_lock;                          // guards what follows
    std::list<Known> m_known;                   // the one that was used last comes first
    bool m_isWatched = false;                   // LetGoOfUnused runs
    std::map<QString, QStringList> m_passwords; // by the path of the archive
    QString m_secretFolder;
};

} // namespace orv
