// CMobileSyncFileSetFinalizer: gives the files of a complete set their names, all of them or none.
//
// When it answers with success, they are on the disk for good. A set that gets other names gets them as a whole, with
// one number, so that pictures keep their originals. Files that it replaces go to the trash, with all that belongs to
// them.
#pragma once

#include "tray/MobileSync/Transfer/CMobileSyncFileSet.h"

class CMobileSyncFileSetFinalizer {
public:
    explicit CMobileSyncFileSetFinalizer(CMobileSyncFileSet& set);

    SyncCode Finalize(std::map<uint32_t, CollisionOutcome>& collisions);

private:
    struct Place { // of one file's name
        uint32_t fileNum;
        QString temporary, way;
        bool isLast; // of this file: the temporary one moves; before, it is copied
    };

    [[nodiscard]] SyncCode WriteOut() const;
    SyncCode ChooseNumber(std::map<uint32_t, CollisionOutcome>& collisions);
    [[nodiscard]] std::vector<Place> GetPlaces(int number) const;
    [[nodiscard]] bool IsThere(const QString& way) const;
    [[nodiscard]] bool IsThereWithSameBytes(const Place& place) const;

    orv::Result<> PutAside(const std::vector<Place>& places);
    orv::Result<> PutInPlace(const Place& place);
    orv::Result<> TrashOldFiles();
    void GoBack();

    CMobileSyncFileSet& m_set;
    const CIncomingFolder& m_incoming;
    std::optional<orv::CFolderHandle> m_root, m_folder; // the sync folder, and the incoming one in it
    int m_number = 0;
    bool m_isSkipped = false; // everything was there already

    QString m_aside;             // holds the old files by their ways
    QStringList m_old;           // ways of these
    QSet<QString> m_replaced;    // of those that new ones replace
    std::vector<Place> m_placed; // of the new ones
    QStringList m_created;       // folders
};
