// CSetPlacement: the files of a set take their places, and older ones leave them: all of them, or none.
//
// That holds for a companion that is killed, too. The old files wait in a folder of their own, which also says how far
// the exchange was: until all new ones are in place the next start puts the old ones back, from then on they go to the
// trash. So a picture is never parted from its sidecar or original.
#pragma once

#include "tray/MobileSync/Transfer/CIncomingFolder.h"

#include <QSet>

class CSetPlacement {
public:
    struct File {
        QString temporary, way; // in the incoming folder; below the sync folder
        bool isLast;            // place of this file: the temporary one moves; before, it is copied
    };

    // `root` is the sync folder, `folder` the incoming one in it.
    CSetPlacement(const QString& syncFolder, const orv::CFolderHandle& root, const orv::CFolderHandle& folder);

    // When it answers with success, all are on the disk for good. After a failure the new ones are temporary again, so
    // that the phone may repeat its last chunk.
    orv::Result<> Run(const std::vector<File>& files);
    [[nodiscard]] bool HasReplaced(const QString& way) const { return m_replaced.contains(way); }

    // What a killed companion has left in `folder` below that name. False: something must wait for the next start.
    static bool FinishAfterKill(const QString& syncFolder, const orv::CFolderHandle& root,
        const orv::CFolderHandle& folder, const QString& name);

private:
    [[nodiscard]] QStringList FindOldFiles(const std::vector<File>& files);
    orv::Result<> PutAside(const QStringList& ways);
    orv::Result<> PutInPlace(const File& file);
    orv::Result<> WriteOut() const;
    orv::Result<> TrashOldFiles();
    void GoBack();

    const QString m_syncFolder;
    const orv::CFolderHandle &m_root, &m_folder;

    QString m_aside;            // holds the old files by their ways
    QStringList m_old;          // ways of these
    QSet<QString> m_replaced;   // of those that new ones replace
    std::vector<File> m_placed; // of the new ones
    QStringList m_created;      // folders
};
