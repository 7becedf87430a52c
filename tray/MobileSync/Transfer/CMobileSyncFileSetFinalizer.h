// CMobileSyncFileSetFinalizer: gives the files of a complete set their names, all of them or none.
//
// When it answers with success, they are on the disk for good. A set that gets other names gets them as a whole, with
// one number, so that pictures keep their originals. Files that it replaces go to the trash, with all that belongs to
// them.
#pragma once

#include "tray/MobileSync/Transfer/CMobileSyncFileSet.h"
#include "tray/MobileSync/Transfer/CSetPlacement.h"

class CMobileSyncFileSetFinalizer {
public:
    explicit CMobileSyncFileSetFinalizer(CMobileSyncFileSet& set);

    SyncCode Finalize(std::map<uint32_t, CollisionOutcome>& collisions);

private:
    [[nodiscard]] SyncCode WriteOut() const;
    SyncCode ChooseNumber(std::map<uint32_t, CollisionOutcome>& collisions);
    [[nodiscard]] std::vector<CSetPlacement::File> GetPlaces(int number) const;
    [[nodiscard]] bool IsThere(const QString& way) const;
    [[nodiscard]] bool IsThereWithSameBytes(const CSetPlacement::File& place) const;

    CMobileSyncFileSet& m_set;
    const CIncomingFolder& m_incoming;
    std::optional<orv::CFolderHandle> m_root, m_folder; // the sync folder, and the incoming one in it
    int m_number = 0;
    bool m_isSkipped = false; // everything was there already
};
