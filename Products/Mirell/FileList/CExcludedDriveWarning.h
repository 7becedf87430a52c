// CExcludedDriveWarning: cards and discs are kept out of the catalog. Who opens a folder on one is told, once for each
// drive, and may have all drives of that kind included.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Platform/Volumes.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

#include <QObject>
#include <QSet>

class IBrowser;

class CDatabaseAccess;

// Those of this type that the catalog has met. On a worker.
bool ExcludeKnownDrives(const CDatabaseAccess& catalog, orv::VolumeType type, bool exclude);

class CExcludedDriveWarning : public QObject {
    Q_OBJECT

public:
    explicit CExcludedDriveWarning(IBrowser& browser);
    ~CExcludedDriveWarning() override;

    void CheckExcludedDrives(const CDirRefTable& folders);           // doesn't wait: the folders are shown meanwhile
    void Warn(const orv::Volume& volume, const QString& folderName); // when the options want it

private:
    void IncludeDrives(orv::VolumeType type);

    IBrowser& m_browser;
    QSet<QString> m_told; // disc ids
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
