#include "Common/Catalog/Browse/CStagedCatalog.h"

#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Requests/CDatabaseRequestManager.h"
#include "Common/Catalog/Tables/CatalogCheck.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDateTime>
#include <QScopeGuard>

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>

using namespace Qt::StringLiterals;

namespace {

// Lies in the folder of a staged catalog from its beginning until everything is done. It is empty until the exchange
// begins, then it says how the old catalog will be called. So the folder that has the catalog's name tells whether the
// exchange has happened.
constexpr auto NoteName = "Replacement.txt"_L1;

QString StagedPath(const QString& catalogPath)
{
    return orv::SetTrailingSlash(catalogPath, orv::Slash::Remove) + u".new"_s;
}

QString NoteIn(const QString& folder)
{
    return orv::PathCombine(folder, NoteName);
}

QString LockName(const QString& catalogPath)
{
    return u"StagedCatalog-%1"_s.arg(qHash(catalogPath), 0, 16);
}

void SyncFolder(const QString& folder)
{
    const int descriptor = open(orv::ToFileBytes(folder).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return;
    fsync(descriptor);
    close(descriptor);
}

orv::Result<> SyncFiles(const QString& folder)
{
    for (orv::CFolderReader reader(folder); reader.Next();) {
        const QString path = orv::PathCombine(folder, reader.Name());
        const int descriptor = open(orv::ToFileBytes(path).c_str(), O_RDONLY | O_CLOEXEC);
        const bool isSafe = descriptor >= 0 && fsync(descriptor) == 0;
        const int error = errno;
        if (descriptor >= 0)
            close(descriptor);
        if (!isSafe)
            return orv::Failure("sync " + orv::ToFileBytes(path) + ": " + strerror(error), error);
    }
    SyncFolder(folder);
    return {};
}

// Gives the old catalog its new name, and both their descriptors.
void Finish(const QString& catalogPath)
{
    const QString staged = StagedPath(catalogPath);
    const auto note = orv::ReadWholeFile(NoteIn(catalogPath));
    if (!note)
        return;
    if (const QString old = orv::PathCombine(orv::GetParentPath(catalogPath), QString::fromUtf8(*note));
        orv::IsFolder(staged)) {
        // First the descriptor: without it nobody would find the catalog.
        static_cast<void>(orv::CopyFile(GetDescriptorPath(catalogPath), GetDescriptorPath(old)));
        if (const auto renamed = orv::RenameFile(staged, old); !renamed) {
            qWarning("the replaced catalog keeps a provisional name: %s", renamed.error().message.c_str());
            return;
        }
    }
    if (CheckCatalogDescriptor(catalogPath, MissingDescriptor::IsReported) != DescriptorState::Ours
        && !RenewCatalogDescriptor(catalogPath))
        qWarning("a catalog that took another one's place has no descriptor");
    static_cast<void>(orv::DeleteFile(NoteIn(catalogPath)));
}

// A program was killed before the note was there.
bool IsBarelyBegun(const QString& staged)
{
    if (!orv::IsFolder(staged))
        return false;
    orv::CFolderReader reader(staged);
    while (reader.Next())
        if (!orv::CFileReplacement::IsTemporaryName(orv::ToFileBytes(reader.Name())))
            return false;
    return bool(reader.Outcome()); // else it may be a whole catalog
}

// What a killed program has begun: done with the lock.
void Tidy(const QString& catalogPath)
{
    const QString staged = StagedPath(catalogPath);
    // Without a catalog of the name, the exchange was cut between its two steps. An empty note: it hadn't begun.
    const auto note = orv::ReadWholeFile(NoteIn(staged));
    if (note && !note->isEmpty() && !orv::FileExists(catalogPath))
        static_cast<void>(orv::RenameFile(staged, catalogPath));
    Finish(catalogPath);
    if (orv::FileExists(NoteIn(staged)) || IsBarelyBegun(staged))
        static_cast<void>(orv::DeleteFolderTree(staged));
}

} // namespace

CStagedCatalog::CStagedCatalog(QString catalogPath)
    : m_catalogPath(orv::SetTrailingSlash(std::move(catalogPath), orv::Slash::Remove))
    , m_path(StagedPath(m_catalogPath))
    , m_lock(LockName(m_catalogPath))
{
}

CStagedCatalog::~CStagedCatalog()
{
    if (m_exists)
        static_cast<void>(orv::DeleteFolderTree(m_path));
}

orv::Result<> CStagedCatalog::Begin()
{
    if (!m_lock.TryLock())
        return orv::Failure("another program replaces the catalog", EBUSY);
    Tidy(m_catalogPath);
    if (orv::FileExists(m_path))
        return orv::Failure("the name of the new catalog is taken: " + orv::ToFileBytes(m_path), EEXIST);
    if (auto made = orv::CreateFolders(m_path); !made)
        return made;
    m_exists = true;
    return orv::ReplaceFile(NoteIn(m_path), {});
}

CatalogResult CStagedCatalog::Check(QStringList& faults, const std::function<bool(const std::string& table)>& progress)
{
    CDBConnectionCore core;
    CATALOG_TRY(core.Connect(m_path, CatalogAccess::Exclusive));
    CatalogFindings found;
    bool isStopped = false;
    CATALOG_TRY(CheckCatalog(core.Tables(), found,
        [&](const std::string& table) { isStopped = isStopped || (progress && !progress(table)); }));
    faults = found.faults;
    CATALOG_TRY(core.Disconnect());
    return isStopped ? CatalogResult::Cancelled : CatalogResult::Success;
}

orv::Result<QString> CStagedCatalog::TakePlace(const Replacement& replacement)
{
    const QString folder = orv::GetParentPath(m_catalogPath);
    const QString name
        = orv::Str(280015, "%1 before %2")
              .arg(orv::GetFileNamePart(m_catalogPath), QDateTime::currentDateTime().toString(u"yyyy-MM-dd HH-mm"_s));
    const QString old = orv::MakeUniqueName(orv::PathCombine(folder, name), u' ',
        [](const QString& path) { return !orv::FileExists(path) && !orv::FileExists(GetDescriptorPath(path)); });
    if (auto safe = SyncFiles(m_path); !safe)
        return tl::unexpected(safe.error());

    // Its requests end first, and none comes any more. One that can't be opened has none.
    CLocalDatabase database(m_catalogPath);
    const CatalogResult held = CDatabaseRequestManager::OpenExclusiveConnection(&database);
    if (IsBusy(held) || held == CatalogResult::Stopping)
        return orv::Failure("the catalog is in use", EBUSY);
    auto release = qScopeGuard([&] {
        if (database.GetConnection())
            static_cast<void>(CDatabaseRequestManager::CloseExclusiveConnection(&database));
    });
    if (CDatabaseAccess own(m_catalogPath); replacement.isUpToDate && !replacement.isUpToDate(own))
        return orv::Failure("the catalog has been changed meanwhile", ESTALE);
    if (auto noted = orv::ReplaceFile(NoteIn(m_path), orv::GetFileNamePart(old).toUtf8()); !noted)
        return tl::unexpected(noted.error());

    const std::string mine = orv::ToFileBytes(m_path), theirs = orv::ToFileBytes(m_catalogPath);
    const bool hadOld = orv::FileExists(m_catalogPath);
    int error = 0;
    if (!hadOld) {
        error = rename(mine.c_str(), theirs.c_str()) == 0 ? 0 : errno;
    } else if (renameat2(AT_FDCWD, mine.c_str(), AT_FDCWD, theirs.c_str(), RENAME_EXCHANGE) != 0) {
        // Not every file system exchanges. Who finds no catalog under the name after the first of these takes the new
        // one.
        const std::string aside = orv::ToFileBytes(old);
        static_cast<void>(orv::CopyFile(GetDescriptorPath(m_catalogPath), GetDescriptorPath(old)));
        if (rename(theirs.c_str(), aside.c_str()) != 0)
            error = errno;
        else if (rename(mine.c_str(), theirs.c_str()) != 0) {
            error = errno;
            rename(aside.c_str(), theirs.c_str());
        }
        if (error != 0)
            static_cast<void>(orv::DeleteFile(GetDescriptorPath(old)));
    }
    if (error != 0)
        return orv::Failure(std::string("the catalogs can't be exchanged: ") + strerror(error), error);
    SyncFolder(folder);
    m_exists = false;
    Finish(m_catalogPath);
    if (replacement.isOurs) {
        release.dismiss();
        CConnectionManager::Get().Retire(m_catalogPath);
    }
    return hadOld ? old : QString();
}

void DropReplacedCatalog(const QString& old, const QString& present)
{
    CDBConnectionCore core;
    const CDBTableManager tables(core);
    for (orv::CFolderReader reader(old); reader.Next();)
        if (const QString name = reader.Name(); !tables.IsCatalogFile(name) && name != ExportInfoName)
            static_cast<void>(orv::RenameFile(orv::PathCombine(old, name), orv::PathCombine(present, name)));
    // Without a trash it stays where it is, and can be opened.
    if (orv::MoveToTrash(old))
        static_cast<void>(orv::MoveToTrash(GetDescriptorPath(old)));
}

void FinishStagedCatalog(const QString& catalogPath)
{
    const QString path = orv::SetTrailingSlash(catalogPath, orv::Slash::Remove), staged = StagedPath(path);
    if (!orv::FileExists(NoteIn(path)) && !orv::FileExists(NoteIn(staged)) && !IsBarelyBegun(staged))
        return;
    orv::CNamedMutex lock(LockName(path));
    if (!lock.TryLock())
        return; // it is being made just now
    Tidy(path);
}
