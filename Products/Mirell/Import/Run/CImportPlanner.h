// CImportPlanner: finds the folder and the name of each file that is imported.
//
// What belongs to one shot keeps one name: the camera file, its JPEG, a film or sound of the same name, their sidecars.
// A name is good when each of these files finds its place free, or itself there from an import before. On the import's
// own thread: it looks at disks, and may read files to compare them.
#pragma once

#include "Common/Platform/Files.h"
#include "Products/Mirell/Import/Run/CImportLedger.h"
#include "Products/Mirell/Import/Run/CImportSession.h"

#include <QDate>
#include <QSet>

#include <span>

struct ImportMove {
    ImportFile file;
    QString target, backup; // none: the person wants no second copy
    bool isThere = false, isBackupThere = false;
    std::optional<orv::ContentHash> contents = {}; // known when one of them was there
    bool wasChanged = false; // the target is there, and a person has worked on it: no copy of the original any more
};

struct PlannedItem {
    // New: it is copied now, or was by an import that was interrupted. Same: a file with these contents is there, from
    // wherever. Imported: by an earlier import; since then it is the person's.
    enum class Picture { New, Same, Imported };

    const ImportItem* item = nullptr;
    std::vector<ImportMove> moves;  // the companions first, so that no picture is ever without them
    std::vector<ImportMove> shared; // companions that come with another picture of the shot
    bool isApart = false;           // in the folder for JPEG or camera files
    Picture picture = Picture::New;
};

[[nodiscard]] QDate GetPictureDay(const ImportItem& item); // as the camera's clock had it. May read the file

class CImportPlanner {
public:
    using Shot = std::vector<const ImportItem*>;
    [[nodiscard]] static std::vector<Shot> FindShots(const std::vector<ImportItem>& items);

    // `finishCopies` waits until all files that were planned are there, or have failed.
    CImportPlanner(const CImportSession& session, const CImportLedger& ledger, std::function<void()> finishCopies);

    // Makes the two folders. Nothing else is made when one of them goes away later, and its disk with it.
    orv::Result<> Begin();
    orv::Result<> CheckFolders() const; // they are still where they were
    [[nodiscard]] orv::Result<std::vector<PlannedItem>> Plan(const Shot& shot);
    // The file there has all of the original, whatever people have written into it. Any thread.
    [[nodiscard]] bool WasOnlyDescribed(const ImportFile& file, const QString& path) const;
    [[nodiscard]] bool IsBackupOnSameDisk() const { return m_backup.folder.device == m_destination.folder.device; }

private:
    struct Root {
        QString path;
        orv::FileInfo folder = {}; // as it was when the import began
    };
    enum class Place { Free, Same, Changed, Taken };

    void BeginShot(const Shot& shot, const ImportItem& lead);
    [[nodiscard]] QString GetSubfolder(const ImportItem& item) const;
    [[nodiscard]] bool IsApart(const ImportItem& item) const;
    [[nodiscard]] bool IsRenamed(const ImportItem& lead) const;
    [[nodiscard]] QString MakeName(const ImportItem& lead, int number) const;
    [[nodiscard]] QString FindNameOfBefore(const Shot& shot) const;
    [[nodiscard]] QString GetTarget(const Root& root, const ImportItem& item, const QString& name) const;

    [[nodiscard]] bool MeetsStrangers(
        const ImportItem& item, const QString& target, const QHash<QString, QString>& own);
    void NoteCameraFile(const QString& path);
    [[nodiscard]] PlannedItem::Picture Judge(const ImportMove& move) const;
    orv::Result<bool> Fits(const Shot& shot, const QString& name, std::vector<PlannedItem>& planned);
    orv::Result<bool> AddMove(
        PlannedItem& planned, const ImportFile& file, const QString& target, const QString& backup);
    orv::Result<Place> Look(const ImportItem& item, const ImportFile& file, const QString& path);
    orv::Result<bool> HasSameStart(const ImportFile& file, const QString& path) const;
    orv::Result<bool> IsSameAs(const ImportFile& file, const QString& path);
    orv::Result<bool> IsMadeOf(const ImportFile& file, const QString& path);
    orv::Result<orv::ContentHash> HashSource(const ImportFile& file);
    [[nodiscard]] bool IsOfBefore(const ImportItem& item, const ImportFile& file, const QString& path) const;
    [[nodiscard]] bool WasBroughtThere(const ImportItem& item, const ImportFile& file, const QString& path);
    // By when it was taken, or by its pixels; nothing when neither tells.
    [[nodiscard]] std::optional<bool> ShowsTheSame(const ImportItem& item, const QString& path) const;
    [[nodiscard]] bool HasSameEnd(const ImportFile& file, const QString& path) const;

    const CImportSession& m_session;
    const CImportLedger& m_ledger;
    const std::function<void()> m_finishCopies;
    Root m_destination, m_backup;
    const QDate m_today = QDate::currentDate(); // an import over midnight has one day
    bool m_hasNumber = false;                   // in the template
    int m_number = 1;
    QSet<QString> m_onTheirWay;                // new paths without their extensions, in small letters
    QHash<QString, QStringList> m_cameraFiles; // at their new place, by such a path
    QSet<QString> m_listedFolders;             // of those

    // Of the shot in work
    QString m_subfolder;
    bool m_isApart = false;                            // all of its pictures
    QHash<QString, orv::ContentHash> m_sourceContents; // as far as they were needed
};
