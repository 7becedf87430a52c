#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/CAlbumFolder.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SyncFolder.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QRandomGenerator>

#include <unistd.h>

#include <atomic>
#include <mutex>

using namespace orv;
using namespace Qt::StringLiterals;

namespace album {

namespace {

const QString s_buildPrefix = u".mirelldesk-album-"_s;

// Moves parts from one folder to another; after a failure all of them are back.
Result<> MoveParts(const QStringList& parts, const QString& from, const QString& to)
{
    for (qsizetype i = 0; i < parts.size(); ++i) {
        const QString target = PathCombine(to, parts[i]);
        Result<> moved = CreateFolders(GetParentPath(target));
        if (moved)
            moved = RenameFile(PathCombine(from, parts[i]), target);
        if (!moved) {
            while (i-- > 0)
                (void)RenameFile(PathCombine(to, parts[i]), PathCombine(from, parts[i]));
            return moved;
        }
    }
    return {};
}

// The same files under a second name. False where the drive knows no such thing, as those of cards.
bool LinkTree(const QString& from, const QString& to)
{
    CFolderReader reader(from);
    while (reader.Next()) {
        const QString source = PathCombine(from, reader.Name()), target = PathCombine(to, reader.Name());
        const bool isFolder = reader.Kind() == FileKind::Folder && !reader.IsLink();
        if (isFolder ? !CreateFolders(target) || !LinkTree(source, target)
                     : link(ToFileBytes(source).c_str(), ToFileBytes(target).c_str()) != 0)
            return false;
    }
    return reader.Outcome().has_value();
}

bool LinkParts(const QStringList& parts, const QString& from, const QString& to)
{
    return std::ranges::all_of(parts, [&](const QString& part) {
        const QString source = PathCombine(from, part), target = PathCombine(to, part);
        const Result<FileInfo> info = GetFileInfo(source);
        if (!info || !CreateFolders(GetParentPath(target)))
            return false;
        return IsFolder(source) && !info->isLink ? CreateFolders(target) && LinkTree(source, target)
                                                 : link(ToFileBytes(source).c_str(), ToFileBytes(target).c_str()) == 0;
    });
}

// Never with a file in them.
void RemoveEmptyFolders(const QString& folder)
{
    QStringList inner;
    CFolderReader reader(folder);
    while (reader.Next())
        if (reader.Kind() == FileKind::Folder && !reader.IsLink())
            inner << PathCombine(folder, reader.Name());
    for (const QString& path : inner)
        RemoveEmptyFolders(path);
    (void)DeleteEmptyFolder(folder);
}

} // namespace

CAlbumFolder::CAlbumFolder(QString folder, const QStringList& parts)
    : m_folder(std::move(folder))
{
    for (const QString& part : parts)
        if (std::ranges::none_of(
                parts, [&](const QString& other) { return other != part && IsBelowFolder(part, other); })
            && !m_parts.contains(part))
            m_parts << part;
}

CAlbumFolder::~CAlbumFolder()
{
    if (!m_build.isEmpty())
        (void)DeleteFolderTree(m_build);
    for (auto folder = m_created.crbegin(); folder != m_created.crend(); ++folder)
        (void)DeleteEmptyFolder(*folder);
}

QStringList CAlbumFolder::GetReplaced() const
{
    QStringList there;
    for (const QString& part : m_parts)
        if (FileExists(PathCombine(m_folder, part)))
            there << part;
    return there;
}

bool CAlbumFolder::WouldReplace(const QStringList& pictures) const
{
    QStringList folders;
    for (const QString& part : GetReplaced())
        if (const Result<QString> real = GetRealPath(PathCombine(m_folder, part)))
            folders << *real;
    return !folders.isEmpty() && std::ranges::any_of(pictures, [&folders](const QString& picture) {
        const QString path = GetRealPath(picture).value_or(picture);
        return std::ranges::any_of(folders, [&path](const QString& folder) { return IsBelowFolder(path, folder); });
    });
}

// What killed programs left, a day later.
void CAlbumFolder::RemoveOldBuilds() const
{
    const FileTime yesterday = ToFileTime(QDateTime::currentDateTimeUtc().addDays(-1));
    QStringList old;
    CFolderReader reader(m_folder);
    while (reader.Next())
        if (reader.Name().startsWith(s_buildPrefix) && reader.Kind() == FileKind::Folder && !reader.IsLink())
            if (const Result<FileInfo> info = reader.Info(); info && info->modified < yesterday)
                old << PathCombine(m_folder, reader.Name());
    for (const QString& folder : old)
        (void)DeleteFolderTree(folder);
}

Result<> CAlbumFolder::Begin()
{
    if (const Result<> made = CreateFolders(m_folder, &m_created); !made)
        return made;
    RemoveOldBuilds();
    m_build = PathCombine(m_folder, s_buildPrefix + QString::number(QRandomGenerator::system()->generate(), 16));
    return CreateFolders(m_build);
}

// Only the album: other programs may keep its disk busy for long. Eight files at a time are as quick as the whole disk.
Result<> CAlbumFolder::Sync(const Progress& progress) const
{
    constexpr int Threads = 8;
    QStringList files, folders{m_build};
    for (qsizetype i = 0; i < folders.size(); ++i) {
        const QString folder = folders.at(i);
        CFolderReader reader(folder);
        while (reader.Next())
            (reader.Kind() == FileKind::Folder ? folders : files) << PathCombine(folder, reader.Name());
    }
    const qsizetype count = files.size() + folders.size();
    std::atomic<qsizetype> next = 0;
    std::mutex lock; // guards the result
    Result<> result;
    OnSeveralThreads(Threads, [&] {
        for (qsizetype i = next++; i < count; i = next++) {
            Result<> safe = Failure("cancelled", ECANCELED);
            if (progress(double(i) / double(count)))
                safe = i < files.size() ? SyncFile(files.at(i)) : SyncFolder(folders.at(i - files.size()));
            if (safe)
                continue;
            const std::lock_guard guard(lock);
            result = safe;
            next = count;
        }
    });
    return result;
}

Result<QString> CAlbumFolder::Finish(const Progress& progress)
{
    if (const Result<> safe = Sync(progress); !safe) // before the former album goes
        return Failure(safe.error().message, safe.error().code);
    const QStringList replaced = GetReplaced();
    QString former, aside;
    bool isLinked = false;
    const auto putBack = [&] {
        if (isLinked)
            (void)DeleteFolderTree(former); // only second names
        else
            RemoveEmptyFolders(former);
    };
    if (!replaced.isEmpty()) {
        // One folder, so that it can be found in the trash and taken back as a whole. It is whole before anything is
        // moved: whoever kills the program meanwhile finds the former album there.
        former = MakeUniqueFileName(PathCombine(m_folder, Str(266220, "Former album")), u' ');
        isLinked = LinkParts(replaced, m_folder, former);
        if (!isLinked)
            (void)DeleteFolderTree(former);
        aside = isLinked ? PathCombine(m_build, u".former"_s) : former;
        if (const Result<> moved = MoveParts(replaced, m_folder, aside); !moved) {
            putBack();
            return Failure(moved.error().message, moved.error().code);
        }
    }
    QStringList made;
    for (const QString& part : m_parts)
        if (FileExists(PathCombine(m_build, part)))
            made << part;
    if (const Result<> moved = MoveParts(made, m_build, m_folder); !moved) {
        if (!former.isEmpty() && MoveParts(replaced, aside, m_folder))
            putBack();
        return Failure(moved.error().message, moved.error().code);
    }
    m_created.clear();
    (void)SyncFolder(m_folder);
    if (!former.isEmpty() && MoveToTrash(former))
        former.clear();
    return former;
}

} // namespace album
