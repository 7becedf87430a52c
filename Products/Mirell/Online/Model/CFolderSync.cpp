#include "Products/Mirell/Online/Model/CFolderSync.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"
#include "Products/Mirell/Online/Model/OnlineQuestions.h"

#include <QApplication>

#include <ranges>
#include <thread>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using Direction = COnlineSyncFolderRec::Direction;
using enum OnlineTransferState;
using orv::PathCombine;
using orv::Str;

namespace {

QString DescribeFiles(const QString& what, const QStringList& files)
{
    constexpr qsizetype Most = 9;
    return files.isEmpty() ? QString()
                           : what + u"\n\n"_s + files.first(std::min(Most, files.size())).join(u'\n')
            + (files.size() > Most ? u"\n…"_s : QString());
}

QString DescribeDoubles(const QStringList& files)
{
    return DescribeFiles(
        Str(295512, "These files have the same name for the online storage as others beside them. Rename them:"),
        files);
}

constexpr int64_t s_sameTime = 10'000'000; // a second: the service keeps no parts of it

COnlineDataTree& Tree()
{
    return COnlineDataTree::Get();
}

bool IsNewer(const CFolderSync::Item& one, const CFolderSync::Item& other)
{
    return int64_t(one.modified) - int64_t(other.modified) > s_sameTime;
}

// The service says so; a lost connection tells nothing.
bool IsMissing(const QString& folder)
{
    const QString parent = orv::GetParentPath(folder);
    return folder != Tree().GetRoot()
        && (Tree().LoadAndWait(parent, COnlineDataTree::Listing::IsNew) == OnlineProblem::None ? !Tree().Find(folder)
                                                                                               : IsMissing(parent));
}

} // namespace

CFolderSync::CFolderSync(COnlineSyncFolderRec pair, CDataManager& dataManager, COnlineTransferController& transfers,
    COnlineItemOperations& operations, orv::UiPort port, std::stop_token quit)
    : m_pair(std::move(pair))
    , m_dataManager(dataManager)
    , m_transfers(transfers)
    , m_operations(operations)
    , m_port(std::move(port))
    , m_quit(std::move(quit))
    , m_online(PathCombine(Tree().GetRoot(), m_pair.onlinePath))
{
}

CFolderSync::Plan CFolderSync::Compare(
    const COnlineSyncFolderRec& pair, const Items& here, const Items& online, bool all)
{
    Plan plan;
    if (pair.direction != Direction::Down)
        for (const auto& [key, item] : here) {
            const auto there = online.find(key);
            if (there == online.end())
                plan.up.emplace_back(item, item.name);
            else if (IsNewer(there->second, item)) // it may be another picture: the service keeps nothing of it
                plan.older << item.name;
            else if (all || IsNewer(item, there->second))
                plan.up.emplace_back(item, there->second.name);
        }
    if (pair.direction != Direction::Up)
        for (const auto& [key, item] : online) {
            const auto there = here.find(key);
            if (there == here.end())
                plan.down.emplace_back(item, item.name);
            else if (IsNewer(item, there->second))
                plan.down.emplace_back(item, there->second.name);
            else if (IsNewer(there->second, item))
                plan.older << item.name;
        }
    if (pair.mirrors && pair.direction == Direction::Up)
        for (const auto& [key, item] : online)
            if (!here.contains(key))
                plan.deletedOnline << item.path;
    if (pair.mirrors && pair.direction == Direction::Down)
        for (const auto& [key, item] : here)
            if (!online.contains(key))
                plan.deletedHere << item.path;
    return plan;
}

QString CFolderSync::Run()
{
    if (!m_port.Ask([this] {
            // Both ways, only originals come back as what they were.
            const UploadType usual = m_pair.uploadType == 0 ? m_transfers.GetUsualUploadType()
                                                            : UploadType(std::clamp(m_pair.uploadType, 2, 5));
            m_type = m_pair.direction == Direction::Up ? usual : UploadType::Original;
            m_rules = m_transfers.GetUploadRules(m_type);
        }))
        return {};
    Items here, online;
    if (const QString problem = ListHere(here); !problem.isEmpty())
        return problem;
    if (const QString problem = ListOnline(m_online, {}, online); !problem.isEmpty())
        return problem;
    Plan plan = Compare(m_pair, here, online, m_pair.lastUploadType != 0 && m_pair.lastUploadType != int(m_type));
    // Some that are here may not be uploaded, such as a film that is too large: they aren't gone.
    erase_if(plan.deletedOnline, [this](const QString& path) {
        return orv::FileExists(PathCombine(m_pair.localPath, path.mid(m_online.size() + 1)));
    });
    erase_if(plan.down, [&](const auto& file) {
        const auto& [item, name] = file;
        const auto there = orv::GetFileInfo(PathCombine(m_pair.localPath, name));
        return there && !here.contains(name.toLower()) && !IsNewer(item, {.modified = there->modified});
    });
    // An empty folder mostly means a drive that was taken away.
    if ((!plan.deletedOnline.isEmpty() && here.empty()) || (!plan.deletedHere.isEmpty() && online.empty()))
        return Str(295511, "“%1” is empty, so nothing was deleted on the other side.")
            .arg(orv::ToDisplayName(plan.deletedOnline.isEmpty() ? m_pair.onlinePath : m_pair.localPath));
    QString refusal; // before anybody is asked, and thousands of packages are made
    const bool isThere = m_port.Ask([&] {
        if (!plan.up.empty())
            refusal = m_transfers.GetRefusal(TransferKind::Upload);
        if (!plan.down.empty() && refusal.isEmpty())
            refusal = m_transfers.GetRefusal(TransferKind::Download);
    });
    if (!isThere || !refusal.isEmpty())
        return refusal;
    AskAboutTaken(plan, online);
    if (m_isGivenUp)
        return {};
    if (const QString problem = Transfer(plan, online); !problem.isEmpty())
        return problem;
    if (const QString problem = m_quit.stop_requested() ? QString() : Delete(plan); !problem.isEmpty())
        return problem;
    if (m_quit.stop_requested())
        return {};
    QStringList told{DescribeFiles(Str(295513, "These files weren't synchronised:"), m_skipped),
        DescribeFiles(
            Str(295539, "The online storage can't keep these names. Rename the files or folders:"), m_badNames)};
    told.removeAll(u""_s);
    return told.join(u"\n\n"_s);
}

QStringList CFolderSync::GetNewFilms() const
{
    QStringList names;
    for (const QString& path : m_films - m_pair.toldFilms)
        names << orv::ToDisplayName(orv::GetFileNamePart(path));
    return names;
}

QString CFolderSync::DescribeFilms(QStringList names)
{
    names.sort();
    return DescribeFiles(Str(295509, "The online storage doesn't take these files:"), names);
}

QString CFolderSync::DescribeOlder() const
{
    QStringList names;
    for (const QString& name : m_older)
        names << orv::ToDisplayName(name);
    return DescribeFiles(Str(295545,
                             "The other folder has newer files with these names, so these weren't copied. Rename those "
                             "that are different pictures:"),
        names);
}

QString CFolderSync::ListHere(Items& items)
{
    if (orv::IsDiskAway(m_pair.localPath))
        return Str(111003, "“%1” lies on a drive that isn't connected.").arg(orv::ToDisplayName(m_pair.localPath));
    const DirEntryRefCountPtr folder = m_dataManager.GetEntryForPath(m_pair.localPath);
    CDirRefTable children;
    if (!folder || !orv::IsFolder(m_pair.localPath)
        || !folder->EnumerateChildren(children, [this](const CDirRefTable&) { return !m_quit.stop_requested(); }))
        return Str(120100, "The folder “%1” isn't there any more.").arg(orv::ToDisplayName(m_pair.localPath));
    if (!m_pair.withSubfolders)
        children = children.Filter([](const IDirEntry& entry) { return !entry.IsFolder(); });
    children = children.Filter([](const IDirEntry& entry) { return !entry.IsHidden(); });
    const UploadPlan plan = PlanUploads(children, m_rules, [this] { return !m_quit.stop_requested(); });
    if (!plan.unread.isEmpty()) // what is in it would seem to be deleted
        return Str(295538, "“%1” can't be read, so nothing was synchronised.").arg(plan.unread[0]);
    QStringList doubles;
    for (const UploadPlan::File& file : plan.files)
        if (file.isRenamed)
            doubles << orv::ToDisplayName(orv::GetFileNamePart(file.localPath));
        else
            items[file.name.toLower()] = {file.name, file.localPath, file.modified, file.size, file.type};
    m_badNames = plan.badNames;
    if (m_pair.direction != Direction::Down)
        m_films = {plan.refusedFilms.begin(), plan.refusedFilms.end()};
    return DescribeDoubles(doubles);
}

QString CFolderSync::ListOnline(const QString& folder, const QString& below, Items& items)
{
    const OnlineProblem problem = m_quit.stop_requested()
        ? OnlineProblem::Cancelled
        : Tree().LoadAndWait(folder, COnlineDataTree::Listing::IsAskedNow);
    if (problem != OnlineProblem::None && below.isEmpty() && !m_quit.stop_requested() && IsMissing(folder))
        return {}; // the first upload makes it
    if (problem != OnlineProblem::None)
        return Str(269, "The folder couldn't be read.") + u"\n\n"_s
            + orv::ToDisplayName(PathCombine(m_pair.onlinePath, below)) + u"\n\n"_s + Tree().Describe(problem);
    QStringList doubles;
    for (const auto& [name, item] : Tree().GetChildren(folder).value_or(COnlineDataTree::Items())) {
        if (IsUsuallyHidden(name)) // they aren't compared here, either
            continue;
        const QString path = PathCombine(folder, name), inner = PathCombine(below, name);
        if (!item.isFolder) {
            // The same file here would go up by this name.
            const QString key = PathCombine(below, ShortenOnlineName(name)).toLower();
            if (!items.try_emplace(key, Item{inner, path, item.modified, int64_t(item.size)}).second)
                doubles << orv::ToDisplayName(name);
        } else if (m_pair.withSubfolders) {
            m_onlineFolders << path;
            if (const QString failed = ListOnline(path, inner, items); !failed.isEmpty())
                return failed;
        }
    }
    return DescribeDoubles(doubles);
}

// The first time, what has the same name may be another picture, of another camera or computer. The service keeps
// nothing of what it replaces, and here nobody would look for it in the trash. What people keep is asked about again.
void CFolderSync::AskAboutTaken(Plan& plan, const Items& online)
{
    const auto describe = [this](const Item& item) {
        return CollidingFile{m_dataManager.GetEntryForPath(item.path), item.size, orv::ToQDateTime(item.modified)};
    };
    const auto ask = [&](std::vector<std::pair<Item, QString>>& files, const auto& find) {
        std::map<QString, Item> taken; // by the names at the target
        for (const auto& [item, name] : files)
            if (m_pair.lastUploadType == 0 || m_pair.kept.contains(name.toLower()))
                if (const std::optional<Item> there = find(item, name))
                    taken.emplace(name, *there);
        FileDecision decision;
        erase_if(files, [&](const auto& file) {
            const auto& [item, name] = file;
            const auto there = taken.find(name);
            if (m_isGivenUp || m_quit.stop_requested() || there == taken.end())
                return false;
            if (!decision.forAll && !m_port.Ask([&] {
                    decision = AskOnlineCollision(QApplication::activeWindow(),
                        orv::ToDisplayName(orv::GetFileNamePart(name)), describe(there->second), describe(item),
                        taken.size() > 1);
                }))
                decision = {};
            m_isGivenUp = decision.answer == FileOpAnswer::Cancel;
            m_kept.remove(name.toLower());
            if (decision.answer != FileOpAnswer::Skip)
                return false;
            m_kept << name.toLower();
            m_skipped << orv::ToDisplayName(name);
            return true;
        });
    };
    m_kept = m_pair.kept;
    ask(plan.up, [&](const Item& item, const QString&) {
        const auto there = online.find(item.name.toLower());
        return there == online.end() ? std::nullopt : std::optional(there->second);
    });
    ask(plan.down, [&](const Item&, const QString& name) { // also what may not go up, such as a large film
        const QString path = PathCombine(m_pair.localPath, name);
        const auto there = orv::GetFileInfo(path);
        return there ? std::optional(Item{name, path, there->modified, int64_t(there->size)}) : std::nullopt;
    });
    m_isAgreed = !m_isGivenUp;
    if (m_pair.lastUploadType == 0 && m_pair.direction != Direction::Both && m_isAgreed)
        m_older = plan.older;
}

QString CFolderSync::Transfer(const Plan& plan, const Items& online)
{
    const auto getVersion = [&online](const Item& here) { // not what others put there meanwhile
        const auto there = online.find(here.name.toLower());
        return there == online.end()
            ? QString()
            : OnlineItem{.size = uint64_t(there->second.size), .modified = there->second.modified}.GetVersion();
    };
    UploadPlan up;
    for (const auto& [item, name] : plan.up)
        up.files.push_back({.localPath = item.path,
            .name = name,
            .type = item.type,
            .size = item.size,
            .modified = item.modified,
            .replaces = getVersion(item)});
    DownloadPlan down;
    if (const auto info = orv::GetFileInfo(m_pair.localPath + u"/."_s))
        down.drive = info->device;
    for (const auto& [item, name] : plan.down) {
        const QString path = PathCombine(m_pair.localPath, name);
        if (const auto made = orv::CreateFolders(orv::GetParentPath(path)); !made)
            return Str(290, "The files can't be downloaded to this folder. Choose another folder.");
        down.files.push_back({item.path, path, item.size, item.modified});
    }
    std::vector<uint32_t> uploads, downloads;
    if (m_quit.stop_requested() || !m_port.Ask([&] {
            uploads = m_transfers.QueueUploads(up, m_online);
            downloads = m_transfers.QueueDownloads(down);
        }))
        return {};
    const QString first = WaitFor(TransferKind::Upload, uploads), second = WaitFor(TransferKind::Download, downloads);
    return first.isEmpty() ? second : first;
}

QString CFolderSync::WaitFor(TransferKind kind, const std::vector<uint32_t>& ids)
{
    const auto get = [&](uint32_t id) { return m_transfers.Get(kind, id); };
    const auto isDone = [&](uint32_t id) { return get(id).state == Finished; };
    const auto runs = [&](uint32_t id) { // or will, as soon as the connection is back
        const OnlineTransfer transfer = get(id);
        return transfer.state == Failed ? transfer.goesOnByItself : !IsOver(transfer.state) && transfer.state != Paused;
    };
    QStringList failed;
    for (auto next = ids.begin(); next != ids.end(); std::this_thread::sleep_for(200ms)) {
        const bool isThere = m_port.Ask([&] {
            if (m_quit.stop_requested())
                m_transfers.Apply(kind, ids, TransferAction::Cancel);
            next = std::find_if_not(next, ids.end(), isDone);
            if (std::any_of(next, ids.end(), runs))
                return;
            for (; next != ids.end(); ++next)
                if (const OnlineTransfer transfer = get(*next); transfer.state != Finished)
                    failed << (transfer.message.isEmpty()              ? transfer.name
                            : transfer.message.contains(transfer.name) ? transfer.message
                                                                       : transfer.name + u": "_s + transfer.message);
        });
        if (!isThere || m_quit.stop_requested())
            return {};
    }
    return DescribeFiles(Str(295513, "These files weren't synchronised:"), failed);
}

// Only what the listings named, and only when all else was done.
QString CFolderSync::Delete(const Plan& plan)
{
    for (const QString& path : plan.deletedHere) {
        if (m_quit.stop_requested())
            return {};
        if (const auto trashed = m_dataManager.GetOriginalsController().PutAside(path); !trashed)
            return Str(295514, "“%1” couldn't be moved to the trash.").arg(orv::ToDisplayName(path));
        m_dataManager.RemoveEntry(m_dataManager.GetEntryForPath(path), true);
    }
    if (const QString problem = DeleteOnline(plan.deletedOnline); !problem.isEmpty())
        return problem;
    return m_pair.mirrors && m_pair.direction == Direction::Up ? DeleteEmptyFolders() : QString();
}

QString CFolderSync::DeleteOnline(const QStringList& paths)
{
    if (paths.isEmpty())
        return {};
    const auto answer = std::make_shared<std::promise<QString>>();
    std::future<QString> answered = answer->get_future();
    if (!m_port.Ask(
            [&] { m_operations.DeleteItems(paths, [answer](const QString& problem) { answer->set_value(problem); }); }))
        return {};
    while (answered.wait_for(200ms) != std::future_status::ready)
        if (m_quit.stop_requested())
            return {};
    return answered.get();
}

// Those that aren't here any more. Somebody else may have put something in meanwhile, so each is looked at again.
QString CFolderSync::DeleteEmptyFolders()
{
    for (const QString& folder : std::views::reverse(m_onlineFolders)) { // what is in them comes first
        if (m_quit.stop_requested())
            return {};
        if (orv::IsFolder(PathCombine(m_pair.localPath, folder.mid(m_online.size() + 1)))
            || !Tree().GetChildren(folder).value_or(COnlineDataTree::Items()).empty()
            || Tree().LoadAndWait(folder, COnlineDataTree::Listing::IsAskedNow) != OnlineProblem::None
            || !Tree().GetChildren(folder).value_or(COnlineDataTree::Items()).empty())
            continue;
        if (const QString problem = DeleteOnline({folder}); !problem.isEmpty())
            return problem;
    }
    return {};
}
