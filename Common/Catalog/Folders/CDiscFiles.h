// CDiscFiles: the photo discs that the catalog knows, which of them are in a drive just now, and their files.
//
// A photo disc's files have the same paths wherever it is mounted, and on the shelf as well: "Offline discs/Rome
// 2019/a.jpg". Once a program has called Start, everything that reads files reads them (Platform/ContainedFiles.h).
// Nothing is written to a photo disc. Any thread may call everything.
#pragma once

#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/Volumes.h"

#include <functional>
#include <map>
#include <mutex>

class CDatabaseAccess;

inline constexpr QLatin1StringView PhotoDiscRootType{"PhotoDisc"};

class CDiscFiles : public orv::IContainedFiles {
public:
    static CDiscFiles& Get();
    static void Start();

    // By what a disc is known again. Each session that is added to one changes its serial number.
    enum class IdMode { Label, SerialNumber, Both };
    void SetIdMode(IdMode mode);
    [[nodiscard]] static QString GetLabel(const orv::Volume& volume); // where the system has none, the desktop's name

    // Asks the catalog for its photo discs and looks which are there: when something was mounted, or a disc added.
    void Update(const CDatabaseAccess& database);
    void LookAtDrives();
    std::function<std::vector<orv::Volume>()> getVolumes = orv::GetVolumes; // tests have discs of their own

    [[nodiscard]] std::optional<CDBFolderRootRec> Find(const QString& name) const;
    [[nodiscard]] std::optional<CDBFolderRootRec> Find(const orv::Volume& volume) const;
    [[nodiscard]] static QString GetPath(const QString& discName);
    [[nodiscard]] static QString GetDiscName(const QString& path); // empty: it leads to no disc
    // Where the file is while its disc is in a drive; empty when that is away.
    [[nodiscard]] QString FindOnDisk(const QString& path) const;

    bool Has(const QString& path) override;
    orv::Result<orv::FileInfo> GetInfo(const QString& path) override;
    orv::Result<std::vector<Child>> List(const QString& path) override;
    orv::Result<std::unique_ptr<QFile>> Open(const QString& path) override;

private:
    [[nodiscard]] orv::Result<QString> Demand(const QString& path) const;
    [[nodiscard]] static bool IsSameDisc(const orv::Volume& volume, const CDBFolderRootRec& disc, IdMode mode);

    struct Disc {
        CDBFolderRootRec root;
        QString mountPoint{}; // empty: on the shelf
    };
    mutable std::mutex m_lock; // guards the two below
    IdMode m_idMode = IdMode::SerialNumber;
    std::map<QString, Disc> m_discs; // by their names in lower case
};
