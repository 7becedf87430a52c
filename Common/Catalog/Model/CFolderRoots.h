// CFolderRoots: between paths on the disk and folders of the catalog, which lie under a root for each volume.
#pragma once

#include "Common/Catalog/Records/CDBFolderRec.h"

#include <map>
#include <mutex>
#include <optional>
#include <set>

class CDatabaseAccess;

class CFolderRoots {
public:
    explicit CFolderRoots(CDatabaseAccess& database)
        : m_database(database)
    {
    }

    struct Place {
        int64_t rootID = 0;
        QString path; // names below the root, each followed by a backslash; empty for the root itself
    };
    // Of a folder. Nothing when the catalog doesn't have the volume and may not get it.
    std::optional<Place> FindPlace(const QString& path, bool create);

    // The folder on the disk; empty while its volume isn't mounted.
    QString GetFolderPath(int64_t rootID, const QString& storedPath);
    CDBFolderRootRec GetRoot(int64_t rootID);
    int64_t FindRootOf(int64_t assetID); // 0: the catalog doesn't have it

    // The path lies below the mount point of a drive that was here and isn't any more.
    [[nodiscard]] bool HasLostDriveOf(const QString& path);

    void Forget(); // volumes came or went

private:
    int64_t FindRootID(const QString& folder, QString& mountPoint, bool create);

    CDatabaseAccess& m_database;
    std::mutex m_lock;                        // guards what follows; not held while the catalog is asked
    std::map<QString, int64_t> m_ids;         // by mount point
    std::map<int64_t, QString> m_mountPoints; // empty: not mounted
    std::set<QString> m_seen;                 // mount points, also of drives that have gone
};
