#include "tray/MobileSync/Transfer/CSetPlacement.h"

#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SyncFolder.h"
#include "Common/Platform/Trash.h"
#include "Common/Utils/PathUtils.h"
#include "tray/MobileSync/Protocol/Traces.h"

#include <QUuid>

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::CFolderHandle;
using orv::GetFileNamePart;
using orv::GetParentPath;
using Missing = CFolderHandle::Missing;

namespace {

// Beside the old files; no way of a file begins with a dot. The first lists the places that new files take from now on,
// and gets the second name when all have them.
const QString s_taking = u".taking"_s, s_taken = u".taken"_s;

// Into a folder that is a disk of its own, too.
orv::Result<> Move(const QString& from, const QString& to)
{
    orv::Result<> moved = orv::RenameFile(from, to);
    if (moved || moved.error().code != EXDEV)
        return moved;
    moved = orv::CopyFile(from, to);
    if (moved)
        static_cast<void>(orv::DeleteFile(from));
    return moved;
}

// Those that go where the picture goes. A sidecar of two pictures stays, unless both of them go.
QStringList FindCompanions(const QString& syncFolder, const QString& way, const QStringList& going)
{
    QStringList ways;
    for (const RelatedPath& related : FindRelatedPaths(orv::PathCombine(syncFolder, way)))
        if (!related.isShared || std::ranges::all_of(FindPicturesOf(related.path), [&](const QString& picture) {
                return going.contains(picture.mid(syncFolder.size() + 1));
            }))
            ways.append(related.path.mid(syncFolder.size() + 1));
    return ways;
}

orv::Result<> Trash(const QString& syncFolder, const CFolderHandle& below, const QString& way)
{
    const auto folder = below.OpenBelow(GetParentPath(way), Missing::Fail);
    return folder ? orv::MoveToTrashAs(folder->GetPath(GetFileNamePart(way)), orv::PathCombine(syncFolder, way))
                  : tl::unexpected(folder.error());
}

// Ways of all files that wait there: aside/2024/05/IMG_1.jpg is "2024/05/IMG_1.jpg".
orv::Result<> ListAside(const CFolderHandle& aside, const QString& way, QStringList& ways)
{
    const auto folder = aside.OpenBelow(way, Missing::Fail);
    if (!folder)
        return tl::unexpected(folder.error());
    orv::CFolderReader reader(folder->GetPath());
    while (reader.Next()) {
        const QString name = reader.Name(), below = way.isEmpty() ? name : way + u'/' + name;
        if (reader.Kind() != orv::FileKind::Folder || reader.IsLink()) {
            if (below != s_taking && below != s_taken)
                ways.append(below);
        } else if (auto listed = ListAside(aside, below, ways); !listed)
            return listed;
    }
    return reader.Outcome();
}

// No phone was told that they had arrived. But perhaps a person has worked on them since: so they go to the trash.
orv::Result<> TrashNewFiles(const QString& syncFolder, const CFolderHandle& root, const QString& list)
{
    const auto text = orv::ReadWholeFile(list);
    if (!text)
        return tl::unexpected(text.error());
    QStringList pictures, ways;
    for (const QByteArray& way : text->split('\n'))
        if (const QString place = orv::FromFileBytes(way.toStdString());
            orv::FileExists(orv::PathCombine(syncFolder, place)))
            pictures.append(place);
    for (const QString& picture : pictures)
        ways << FindCompanions(syncFolder, picture, pictures) << picture;
    ways.removeDuplicates();
    for (const QString& way : ways)
        if (auto trashed = Trash(syncFolder, root, way); !trashed)
            return trashed;
    return orv::DeleteFile(list); // from now on, what is at those places are the old ones
}

orv::Result<> PutBack(
    const QString& syncFolder, const CFolderHandle& root, const CFolderHandle& aside, const QString& way)
{
    const auto from = aside.OpenBelow(GetParentPath(way), Missing::Fail);
    const auto to = root.OpenBelow(GetParentPath(way), Missing::Create);
    if (!from || !to)
        return tl::unexpected((from ? to : from).error());
    const QString name = GetFileNamePart(way), place = to->GetPath(name);
    if (orv::FileExists(place)) // a person has made another one since
        if (auto trashed = orv::MoveToTrashAs(place, orv::PathCombine(syncFolder, way)); !trashed)
            return trashed;
    return Move(from->GetPath(name), place);
}

} // namespace

CSetPlacement::CSetPlacement(const QString& syncFolder, const CFolderHandle& root, const CFolderHandle& folder)
    : m_syncFolder(syncFolder)
    , m_root(root)
    , m_folder(folder)
{
}

orv::Result<> CSetPlacement::Run(const std::vector<File>& files)
{
    const QStringList old = FindOldFiles(files);
    const bool isOneStep = old.isEmpty() && files.size() == 1;
    orv::Result<> done = isOneStep ? orv::Result<>() : PutAside(old);
    if (done && !isOneStep) {
        QStringList ways;
        for (const File& file : files)
            ways.append(file.way);
        const auto aside = m_folder.OpenBelow(m_aside, Missing::Fail);
        done = aside
            ? orv::ReplaceFile(aside->GetPath(s_taking), QByteArray::fromStdString(orv::ToFileBytes(ways.join(u'\n'))))
            : tl::unexpected(aside.error());
    }
    for (size_t i = 0; done && i < files.size(); ++i)
        done = PutInPlace(files[i]);
    if (done)
        done = WriteOut();
    if (done && !isOneStep)
        done = TrashOldFiles();
    if (!done)
        GoBack();
    return done;
}

QStringList CSetPlacement::FindOldFiles(const std::vector<File>& files)
{
    QStringList pictures, ways;
    for (const File& file : files)
        if (const auto folder = m_root.OpenBelow(GetParentPath(file.way), Missing::Fail);
            folder && orv::FileExists(folder->GetPath(GetFileNamePart(file.way))))
            pictures.append(file.way);
    m_replaced = {pictures.begin(), pictures.end()};
    for (const QString& picture : pictures)
        ways << picture << FindCompanions(m_syncFolder, picture, pictures);
    ways.removeDuplicates();
    return ways;
}

orv::Result<> CSetPlacement::PutAside(const QStringList& ways)
{
    m_aside = QUuid::createUuid().toString(QUuid::WithoutBraces);
    if (const auto aside = m_folder.OpenBelow(m_aside, Missing::Create); !aside)
        return tl::unexpected(aside.error());
    for (const QString& way : ways) {
        const auto from = m_root.OpenBelow(GetParentPath(way), Missing::Fail);
        const auto to = m_folder.OpenBelow(orv::PathCombine(m_aside, GetParentPath(way)), Missing::Create);
        if (!from || !to)
            return tl::unexpected((from ? to : from).error());
        const QString path = from->GetPath(GetFileNamePart(way));
        if (orv::IsFolder(path))
            return orv::Failure("a folder has the name of a file that is replaced", EISDIR);
        if (auto moved = Move(path, to->GetPath(GetFileNamePart(way))); !moved)
            return moved;
        m_old.append(way);
    }
    return {};
}

orv::Result<> CSetPlacement::PutInPlace(const File& file)
{
    const auto folder = m_root.OpenBelow(GetParentPath(file.way), Missing::Create, &m_created);
    if (!folder)
        return tl::unexpected(folder.error());
    const QString from = m_folder.GetPath(file.temporary), to = folder->GetPath(GetFileNamePart(file.way));
    const orv::Result<> done = file.isLast ? Move(from, to) : orv::CopyFile(from, to);
    if (done)
        m_placed.push_back(file);
    return done;
}

// The names; the files themselves are on the disk already.
orv::Result<> CSetPlacement::WriteOut() const
{
    QStringList folders;
    for (const File& file : m_placed)
        folders.append(GetParentPath(file.way));
    for (const QString& created : m_created) // their names stand in those above
        folders.append(GetParentPath(created));
    folders.removeDuplicates();
    for (const QString& way : folders)
        if (const auto parent = m_root.OpenBelow(way, Missing::Fail))
            if (auto written = orv::SyncFolder(parent->GetPath()); !written)
                return written;
    return {};
}

orv::Result<> CSetPlacement::TrashOldFiles()
{
    const auto aside = m_folder.OpenBelow(m_aside, Missing::Fail);
    if (!aside)
        return tl::unexpected(aside.error());
    const QString taking = aside->GetPath(s_taking), taken = aside->GetPath(s_taken);
    orv::Result<> done = orv::RenameFile(taking, taken);
    if (!done)
        return done;
    done = orv::SyncFolder(aside->GetPath());
    qsizetype gone = 0;
    for (; done && gone < m_old.size(); gone += done ? 1 : 0)
        done = Trash(m_syncFolder, *aside, m_old[gone]);
    if (done)
        static_cast<void>(orv::DeleteFolderTree(m_folder.GetPath(m_aside)));
    else if (gone == 0 && orv::RenameFile(taken, taking))
        return done;
    else // what is in the trash can't come back: the rest follows
        qCWarning(logPhone, "goes to the trash at the next start: %s", done.error().message.c_str());
    return {};
}

void CSetPlacement::GoBack()
{
    for (const File& file : m_placed)
        if (const auto folder = m_root.OpenBelow(GetParentPath(file.way), Missing::Fail)) {
            const QString path = folder->GetPath(GetFileNamePart(file.way));
            static_cast<void>(file.isLast ? Move(path, m_folder.GetPath(file.temporary)) : orv::DeleteFile(path));
        }
    if (const auto aside = m_folder.OpenBelow(m_aside, Missing::Fail); aside && !m_aside.isEmpty()) {
        const QString taking = aside->GetPath(s_taking);
        bool isDone = !orv::FileExists(taking) || orv::DeleteFile(taking);
        for (qsizetype i = 0; isDone && i < m_old.size(); ++i)
            isDone = PutBack(m_syncFolder, m_root, *aside, m_old[i]).has_value();
        if (isDone) // else they wait there, and come back at the next start
            static_cast<void>(orv::DeleteFolderTree(m_folder.GetPath(m_aside)));
    }
    while (!m_created.isEmpty()) {
        const QString way = m_created.takeLast();
        if (const auto above = m_root.OpenBelow(GetParentPath(way), Missing::Fail))
            static_cast<void>(orv::DeleteEmptyFolder(above->GetPath(GetFileNamePart(way))));
    }
}

bool CSetPlacement::FinishAfterKill(
    const QString& syncFolder, const CFolderHandle& root, const CFolderHandle& folder, const QString& name)
{
    const auto aside = folder.OpenBelow(name, Missing::Fail);
    if (!aside)
        return false;
    const bool isTaken = orv::FileExists(aside->GetPath(s_taken));
    orv::Result<> done;
    if (const QString taking = aside->GetPath(s_taking); orv::FileExists(taking))
        done = TrashNewFiles(syncFolder, root, taking);
    QStringList ways;
    if (done)
        done = ListAside(*aside, {}, ways);
    for (qsizetype i = 0; done && i < ways.size(); ++i)
        done = isTaken ? Trash(syncFolder, *aside, ways[i]) : PutBack(syncFolder, root, *aside, ways[i]);
    if (!done)
        qCWarning(logPhone, "a set must wait for the next start: %s", done.error().message.c_str());
    return done && orv::DeleteFolderTree(folder.GetPath(name));
}
