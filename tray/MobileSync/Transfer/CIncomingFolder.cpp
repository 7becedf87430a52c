#include "tray/MobileSync/Transfer/CIncomingFolder.h"

#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/MobileSyncFolder.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "tray/MobileSync/Protocol/Traces.h"
#include "tray/MobileSync/Transfer/CSetPlacement.h"

#include <QUuid>

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::CFolderHandle;

namespace {

// One of the names that CFileReplacement::IsTemporaryName knows, so that nobody lists it.
const QString s_name = u"ORV50484f4ecfea0cbf.tmp"_s;

// Those sync folders in which there may be one.
const QString s_noted = u"Incoming"_s;

orv::RegKey NoteKey()
{
    return {orv::RegRoot::User, orv::ReceiverKey().Path()};
}

QStringList GetNoted()
{
    QStringList folders;
    NoteKey().GetMultiString(s_noted, folders);
    return folders;
}

void Note(const QString& syncFolder, bool isThere)
{
    const orv::CRegistryTransaction transaction;
    QStringList folders = GetNoted();
    if (folders.contains(syncFolder) == isThere)
        return;
    if (isThere)
        folders.append(syncFolder);
    else
        folders.removeAll(syncFolder);
    if (folders.isEmpty())
        NoteKey().DeleteValue(s_noted);
    else
        NoteKey().SetMultiString(s_noted, folders);
}

} // namespace

CIncomingFolder::CIncomingFolder(const QString& syncFolder, OnFailure onFailure, const char* tableOfDisks)
    : m_syncFolder(syncFolder)
    , m_onFailure(std::move(onFailure))
    , m_tableOfDisks(tableOfDisks)
{
}

void CIncomingFolder::Failed(const orv::Error& error) const
{
    qCWarning(logPhone, "%s", error.message.c_str());
    if (m_onFailure)
        m_onFailure(error);
}

CIncomingFolder::~CIncomingFolder()
{
    const auto root = CFolderHandle::Open(m_syncFolder);
    if (root && (orv::DeleteEmptyFolder(root->GetPath(s_name)) || !orv::FileExists(root->GetPath(s_name))))
        Note(m_syncFolder, false);
}

orv::Result<CFolderHandle> CIncomingFolder::OpenSyncFolder() const
{
    // What is put into the place of a missing disk vanishes below it when that comes back. Unless all of the home is
    // there: then it's in use without one.
    const QString disk = orv::FindEmptyMountPoint(m_syncFolder, m_tableOfDisks);
    if (!disk.isEmpty() && !orv::IsBelowFolder(orv::GetKnownFolder(orv::KnownFolder::Home), disk))
        return orv::Failure("no disk is mounted in " + orv::ToFileBytes(disk), ENODEV);
    // One that people have chosen was there: it isn't made again.
    if (m_syncFolder == orv::GetDefaultMobileSyncFolder())
        if (auto made = orv::CreateFolders(m_syncFolder); !made)
            return tl::unexpected(made.error());
    return CFolderHandle::Open(m_syncFolder);
}

orv::Result<CFolderHandle> CIncomingFolder::Open() const
{
    auto root = OpenSyncFolder();
    return root ? root->OpenBelow(s_name, CFolderHandle::Missing::Create) : std::move(root);
}

orv::Result<QString> CIncomingFolder::CreateFile() const
{
    const QString name = QUuid::createUuid().toString(QUuid::WithoutBraces);
    for (bool isSecondTry = false;; isSecondTry = true) {
        Note(m_syncFolder, true);
        const auto folder = Open();
        if (!folder)
            return tl::unexpected(folder.error());
        const auto file = orv::OpenFile(folder->GetPath(name), QIODevice::WriteOnly | QIODevice::NewOnly);
        if (file)
            return name;
        if (isSecondTry || file.error().code != ENOENT) // the end of another transfer may have removed the folder
            return tl::unexpected(file.error());
    }
}

orv::Result<std::unique_ptr<QFile>> CIncomingFolder::OpenFile(const QString& name) const
{
    const auto folder = Open();
    if (!folder)
        return tl::unexpected(folder.error());
    return orv::OpenFile(folder->GetPath(name), QIODevice::ReadWrite | QIODevice::ExistingOnly);
}

void CIncomingFolder::DeleteFile(const QString& name) const
{
    if (const auto root = CFolderHandle::Open(m_syncFolder))
        if (const auto folder = root->OpenBelow(s_name, CFolderHandle::Missing::Fail))
            static_cast<void>(orv::DeleteFile(folder->GetPath(name)));
}

void CIncomingFolder::CleanUpAfterKill()
{
    for (const QString& syncFolder : GetNoted()) {
        const auto root = CFolderHandle::Open(syncFolder);
        if (!root)
            continue; // its disk may come back
        bool isDone = true;
        if (const auto incoming = root->OpenBelow(s_name, CFolderHandle::Missing::Fail)) {
            for (orv::CFolderReader reader(incoming->GetPath()); reader.Next();) {
                const bool isAside = reader.Kind() == orv::FileKind::Folder && !reader.IsLink();
                isDone &= isAside ? CSetPlacement::FinishAfterKill(syncFolder, *root, *incoming, reader.Name())
                                  : orv::DeleteFolderTree(incoming->GetPath(reader.Name())).has_value();
            }
        }
        if (isDone && (!orv::FileExists(root->GetPath(s_name)) || orv::DeleteEmptyFolder(root->GetPath(s_name))))
            Note(syncFolder, false);
    }
}
