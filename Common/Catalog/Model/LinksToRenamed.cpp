#include "Common/Catalog/Model/LinksToRenamed.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Threads/ReleaseLater.h"
#include "Common/Utils/PathUtils.h"

#include <QSet>

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

QString Resolve(const QString& folder, const QString& text)
{
    return orv::FromFileBytes(
        (fs::path(orv::ToFileBytes(folder)) / orv::ToFileBytes(text)).lexically_normal().native());
}

// Without links on the way to it.
QString GetPlace(const QString& path)
{
    const QString folder = orv::GetParentPath(path);
    return orv::PathCombine(orv::GetRealPath(folder).value_or(folder), orv::GetFileNamePart(path));
}

using Clock = std::chrono::steady_clock;

void FindLinksBelow(const QString& folder, Clock::time_point end, QStringList& links)
{
    for (orv::CFolderReader reader(folder); Clock::now() < end && reader.Next();)
        if (const QString path = orv::PathCombine(folder, reader.Name()); reader.IsLink())
            links << path;
        else if (reader.Kind() == orv::FileKind::Folder)
            FindLinksBelow(path, end, links);
}

QString FollowNames(const QString& path, const QHash<QString, QString>& newNames)
{
    const QString folder = orv::GetParentPath(path);
    return folder.isEmpty() || folder == path
        ? path
        : orv::PathCombine(FollowNames(folder, newNames), newNames.value(path, orv::GetFileNamePart(path)));
}

// A relative path stays one.
QString MakeLinkText(const QString& before, const QString& folder, const QString& target)
{
    return before.startsWith(u'/')
        ? target
        : orv::FromFileBytes(fs::path(orv::ToFileBytes(target)).lexically_relative(orv::ToFileBytes(folder)).native());
}

struct Move {
    QString from, to;
    bool isWhole; // else file by file, perhaps to others that were there
};

QString FollowMoves(const QString& path, const std::vector<Move>& moves)
{
    for (QString above = path; above.size() > 1; above = orv::GetParentPath(above))
        if (const auto move = std::ranges::find(moves, GetPlace(above), &Move::from); move != moves.end())
            return move->to + path.mid(above.size());
    return path;
}

// After the moves. What the known links say is meant for their new place, and so is what relative ones say that were
// copied.
void MendLinksBelow(const std::vector<Move>& moves, const QSet<QString>& known)
{
    for (const auto& [from, to, isWhole] : moves) {
        QStringList links;
        if (orv::ReadLinkText(to))
            links << to;
        else
            FindLinksBelow(to, Clock::time_point::max(), links);
        for (const QString& link : links) {
            const auto text = orv::ReadLinkText(link);
            if (!text || known.contains(link) || !(isWhole || text->startsWith(u'/')))
                continue;
            const QString folder = orv::GetParentPath(link), oldFolder = orv::GetParentPath(from + link.mid(to.size()));
            const QString target = FollowMoves(Resolve(oldFolder, *text), moves);
            if (target != Resolve(folder, *text) && orv::FileExists(target))
                MendLinks({{link, *text, MakeLinkText(*text, folder, target)}});
        }
    }
}

} // namespace

std::vector<LinkChange> FindLinksToRenamed(const QHash<QString, QString>& newNames)
{
    QHash<QString, QString> names, folders; // by their real paths, as links name them; folders by the known ones
    for (const auto& [path, name] : newNames.asKeyValueRange()) {
        QString& folder = folders[orv::GetParentPath(path)];
        if (folder.isEmpty())
            folder = orv::GetRealPath(orv::GetParentPath(path)).value_or(orv::GetParentPath(path));
        names.insert(orv::PathCombine(folder, orv::GetFileNamePart(path)), name);
    }
    std::vector<LinkChange> changes;
    for (const QString& folder : QSet<QString>(folders.cbegin(), folders.cend()))
        for (orv::CFolderReader reader(folder); reader.Next();) {
            const QString link = orv::PathCombine(folder, reader.Name());
            const auto text = reader.IsLink() ? orv::ReadLinkText(link) : orv::Failure("no link");
            if (!text)
                continue;
            const QString newLink = FollowNames(link, names), newFolder = orv::GetParentPath(newLink);
            const QString target = FollowNames(Resolve(folder, *text), names);
            if (Resolve(newFolder, *text) == target)
                continue;
            changes.push_back({newLink, *text, MakeLinkText(*text, newFolder, target)});
        }
    return changes;
}

void MendLinks(const std::vector<LinkChange>& changes)
{
    for (const LinkChange& change : changes) {
        const auto isThere = [&] { return orv::ReadLinkText(change.link).value_or(QString()) == change.now; };
        if (!isThere())
            continue;
        const QString spare = orv::MakeTemporaryPath(change.link); // it may stay, when the program ends now
        auto done = orv::CreateLink(change.then, spare);
        const bool isMended = done && isThere() // on a slow disk, somebody may have put a picture there meanwhile
            && (done = orv::RenameFile(spare, change.link, orv::IfThere::Replace));
        if (!isMended)
            static_cast<void>(orv::DeleteFile(spare));
        if (!done)
            qWarning("a link to a renamed file stays as it was: %s", done.error().message.c_str());
    }
}

void CMovingLinks::Find(const CDirRefTable& items, std::chrono::milliseconds most)
{
    const auto end = Clock::now() + most;
    QStringList links;
    for (const DirEntryRefCountPtr& item : items)
        if (const QString path = item->GetPath(); Clock::now() >= end)
            break;
        else if (orv::ReadLinkText(path))
            links << path;
        else if (item->IsFolder())
            FindLinksBelow(path, end, links);
    if (links.isEmpty() && Clock::now() < end)
        return;

    QHash<QString, QString> paths; // as the entries have them, by their places
    for (const DirEntryRefCountPtr& item : items)
        paths.insert(GetPlace(item->GetPath()), item->GetPath());
    CDataManager& data = *items[0]->GetDataManager();
    for (const QString& link : links) {
        if (Clock::now() >= end)
            break;
        const auto named = orv::ReadLink(link);
        if (!named || !orv::FileExists(*named))
            continue;
        QString target = GetPlace(*named);
        for (QString above = target; above.size() > 1; above = orv::GetParentPath(above))
            if (const auto item = paths.constFind(above); item != paths.cend()) {
                target.replace(0, above.size(), *item);
                break;
            }
        m_links.push_back({data.GetEntryForPath(link), data.GetEntryForPath(target)});
    }
    if (Clock::now() >= end)
        for (const auto& [place, path] : paths.asKeyValueRange())
            m_unsearched.push_back({data.GetEntryForPath(path), place});
}

void CMovingLinks::Follow(const DirEntryRefCountPtr& gone, const QString& path)
{
    for (Link& link : m_links)
        for (DirEntryRefCountPtr* const each : {&link.entry, &link.target})
            if (*each == gone)
                *each = gone->GetDataManager()->GetEntryForPath(path);
    for (Item& item : m_unsearched)
        if (item.entry == gone)
            item = {gone->GetDataManager()->GetEntryForPath(path), item.place, false};
}

CMovingLinks::~CMovingLinks()
{
    QSet<QString> known;
    for (const auto& [entry, leadsTo] : m_links) {
        const QString link = entry->GetPath(), target = leadsTo->GetPath();
        known.insert(GetPlace(link));
        const auto text = orv::ReadLinkText(link);
        if (!text || !orv::FileExists(target) || orv::IsSameFile(link, target))
            continue;
        const fs::path folder = orv::ToFileBytes(orv::GetParentPath(GetPlace(link))),
                       place = orv::ToFileBytes(GetPlace(target));
        MendLinks({{link, *text,
            text->startsWith(u'/') ? target : orv::FromFileBytes(place.lexically_relative(folder).native())}});
        entry->Exists(true);
        entry->GetLinkTarget(true);
    }

    std::vector<Move> moves;
    for (const auto& [entry, place, isWhole] : m_unsearched)
        if (const QString now = GetPlace(entry->GetPath()); now != place)
            moves.push_back({place, now, isWhole});
    if (!moves.empty())
        orv::ReleaseLater({nullptr, [moves, known](void*) { MendLinksBelow(moves, known); }});
}
