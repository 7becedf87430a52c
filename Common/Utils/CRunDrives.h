// CRunDrives: knows on which drives the folders of a long run lay when it began.
//
// A drive that is taken away often leaves its mount point: an empty folder of the system's own disk. New files would go
// there unseen, and be gone when the drive is back. One that was already away when the run began counts as lost, too.
#pragma once

#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"

#include <QHash>

class CRunDrives {
public:
    void Note(const QString& folder) // before other threads ask
    {
        if (!m_drives.contains(folder))
            m_drives.insert(folder, orv::IsDiskAway(folder) ? Away : FindDrive(folder));
    }
    // Also where a drive is away: what lies in its place may go, and a backup comes back there when the drive is dead.
    void NoteAsItIs(const QString& folder)
    {
        if (!m_drives.contains(folder))
            m_drives.insert(folder, FindDrive(folder));
    }
    [[nodiscard]] bool HasLost(const QString& folder) const
    {
        const auto known = m_drives.constFind(folder);
        return known != m_drives.cend() && *known != FindDrive(folder);
    }

private:
    static constexpr uint64_t Away = ~0ULL; // no drive's number

    // Of the nearest folder that exists: the run makes the others.
    static uint64_t FindDrive(const QString& folder)
    {
        const auto info = orv::GetFileInfo(folder + QStringLiteral("/.")); // what a network mounts when it is entered
        const QString above = info ? QString() : orv::GetParentPath(folder);
        return info ? info->device : above.isEmpty() || above == folder ? 0 : FindDrive(above);
    }

    QHash<QString, uint64_t> m_drives;
};
