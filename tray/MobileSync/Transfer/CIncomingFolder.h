// CIncomingFolder: a folder inside the sync folder for what isn't complete yet. No list shows it, and no catalog.
//
// It also holds the old files while new ones take their places. A killed companion leaves it behind; the next one
// finishes that exchange (CSetPlacement) and deletes the rest, of which no phone was told that it had arrived.
#pragma once

#include "Common/Platform/CFolderHandle.h"

#include <QFile>

#include <functional>
#include <memory>

class CIncomingFolder {
public:
    // `onFailure` hears of disks that are full, gone or can't be written: any thread.
    using OnFailure = std::function<void(const orv::Error&)>;
    explicit CIncomingFolder(
        const QString& syncFolder, OnFailure onFailure = {}, const char* tableOfDisks = "/etc/fstab");
    ~CIncomingFolder(); // removes it, once it is empty

    [[nodiscard]] const QString& SyncFolder() const { return m_syncFolder; }
    [[nodiscard]] orv::Result<orv::CFolderHandle> OpenSyncFolder() const; // makes the usual one
    [[nodiscard]] orv::Result<orv::CFolderHandle> Open() const;           // likewise

    [[nodiscard]] orv::Result<QString> CreateFile() const; // answers its name
    [[nodiscard]] orv::Result<std::unique_ptr<QFile>> OpenFile(const QString& name) const;
    void DeleteFile(const QString& name) const;

    void Failed(const orv::Error& error) const;

    static void CleanUpAfterKill(); // waits for the disk

private:
    QString m_syncFolder;
    OnFailure m_onFailure;
    const char* m_tableOfDisks;
};
