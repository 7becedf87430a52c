#include "Products/Mirell/Online/Model/COnlineModel.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/COnlineOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Model/CFolderSync.h"
#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"
#include "Products/Mirell/Online/Model/COnlineFile.h"
#include "Products/Mirell/Online/Model/OnlineQuestions.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"

#include <QApplication>
#include <QUrlQuery>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::PathCombine;
using orv::Str;
using Listing = COnlineDataTree::Listing;

namespace {

COnlineDataTree& Tree()
{
    return COnlineDataTree::Get();
}

QStringList ToPaths(const CDirRefTable& entries)
{
    QStringList paths;
    for (const DirEntryRefCountPtr& entry : entries)
        paths << entry->GetPath();
    return paths;
}

void Ignore(OnlineProblem /*problem*/) { }

void TellWindows(const std::function<void(const CDirRefTable&)>& tell, const CDirRefTable& entries)
{
    if (tell && !entries.IsEmpty())
        tell(entries);
}

} // namespace

COnlineModel::COnlineModel(COnlineAccountInfo& account, CDataManager& dataManager)
    : m_account(account)
    , m_dataManager(dataManager)
    , m_operations(account.Client(), *this)
    , m_transfers(account, dataManager, m_operations)
{
    m_files.setMaxThreadCount(1);
    s_open = this;
    Tree().SetListener([this, port = m_port](const COnlineDataTree::Change& change) {
        port.Post([this, change] { OnTreeChanged(change); });
    });
    connect(&m_transfers, &COnlineTransferController::Problem, this, &COnlineModel::Failed);
    connect(&m_askingAgain, &QTimer::timeout, this, &COnlineModel::AskForMissedPictures);
    m_askingAgain.start(5s);
}

COnlineModel::~COnlineModel()
{
    s_open = nullptr;
    Tree().SetListener({});
    m_port.Close();
    Tree().Close(); // workers that wait for a listing go on
    m_threads.QuitAll(true);
}

COnlineModel* COnlineModel::Get()
{
    return s_open && s_open->m_account.IsSignedIn() ? s_open : nullptr;
}

// ---- what is there

DirEntryRefCountPtr COnlineModel::GetRoot() const
{
    const QString root = Tree().GetRoot();
    return root.isEmpty() ? DirEntryRefCountPtr() : m_dataManager.GetEntryForPath(root);
}

DirEntryRefCountPtr COnlineModel::GetShownFolder() const
{
    return m_shown ? m_shown : GetRoot();
}

CDirRefTable COnlineModel::GetChildren(const DirEntryRefCountPtr& folder) const
{
    CDirRefTable children;
    const QString path = folder ? folder->GetPath() : QString();
    for (const auto& [name, item] : Tree().GetChildren(path).value_or(COnlineDataTree::Items())) {
        const DirEntryRefCountPtr child = m_dataManager.GetEntryFactory().GetChildEntry(folder, name);
        static_cast<CDirEntry&>(*child).SetFileInfo(COnlineDataTree::ToFileInfo(PathCombine(path, name), item));
        if (!item.pixels.isEmpty()) {
            CDBAssetRec record;
            record.WIDTH = item.pixels.width();
            record.HEIGHT = item.pixels.height();
            record.LoadedFields = AssetField::WIDTH | AssetField::HEIGHT;
            child->MergeRecord(record);
        }
        children.Add(child);
    }
    return children;
}

bool COnlineModel::IsLoaded(const DirEntryRefCountPtr& folder) const
{
    return folder && Tree().IsKnown(folder->GetPath());
}

bool COnlineModel::IsLoading(const DirEntryRefCountPtr& folder) const
{
    return folder && Tree().IsLoading(folder->GetPath());
}

OnlineItem COnlineModel::GetItem(const DirEntryRefCountPtr& entry) const
{
    return entry ? Tree().Find(entry->GetPath()).value_or(OnlineItem()) : OnlineItem();
}

void COnlineModel::Load(const DirEntryRefCountPtr& folder)
{
    if (folder)
        Tree().Load(folder->GetPath(), Listing::MayBeKnown, &Ignore);
}

void COnlineModel::Refresh(const DirEntryRefCountPtr& folder)
{
    if (folder)
        Tree().Load(folder->GetPath(), Listing::IsNew, [this, port = m_port](OnlineProblem problem) {
            if (problem != OnlineProblem::None && problem != OnlineProblem::Cancelled)
                port.Post([this, problem] { TellUnreadFolder(problem); });
        });
    m_account.ReadProfileAgain();
}

void COnlineModel::Browse(const DirEntryRefCountPtr& folder)
{
    if (!folder || !IsOnline(*folder))
        return;
    m_shown = folder;
    Q_EMIT ShownFolderChanged();
    if (!IsLoaded(folder) && !IsLoading(folder))
        Refresh(folder);
}

// Windows hear of it like of any other folder.
void COnlineModel::OnTreeChanged(const COnlineDataTree::Change& change)
{
    if (!change.movedTo.isEmpty())
        return OnMoved(change);
    const DirEntryRefCountPtr folder = m_dataManager.GetEntryForPath(change.folder);
    CDirEntryFactory& factory = m_dataManager.GetEntryFactory();
    CDirRefTable added, deleted, changed;
    for (const QString& name : change.removed)
        if (const DirEntryRefCountPtr entry = factory.FindChildEntry(folder, name)) {
            deleted.Add(entry);
            if (m_shown && orv::IsBelowFolder(m_shown->GetPath(), entry->GetPath()))
                Browse(folder);
            factory.RemoveEntry(entry);
        }
    for (const QString& name : change.added)
        if (!change.isFirst)
            added.Add(factory.GetChildEntry(folder, name));
    for (const QString& name : change.changed)
        if (const DirEntryRefCountPtr entry = factory.FindChildEntry(folder, name))
            changed.Add(entry);
    TellWindows(BrowseHost().OnDirEntriesDeleted, deleted);
    TellWindows(BrowseHost().OnDirEntriesAdded, added);
    TellWindows(BrowseHost().OnDirEntriesChanged, changed);
    if (!changed.IsEmpty()) {
        Q_EMIT ItemsChanged(changed);
        AskForMissedPictures();
    }
    if (change.touchesFolders)
        Q_EMIT FoldersChanged(folder);
}

// The entry stays: selections and thumbnails hang on it.
void COnlineModel::OnMoved(const COnlineDataTree::Change& change)
{
    const DirEntryRefCountPtr from = m_dataManager.GetEntryForPath(change.folder),
                              to = m_dataManager.GetEntryForPath(orv::GetParentPath(change.movedTo));
    CDirEntryFactory& factory = m_dataManager.GetEntryFactory();
    if (const auto entry = factory.FindChildEntry(from, orv::GetFileNamePart(change.movedFrom))) {
        const auto replaced = factory.FindChildEntry(to, orv::GetFileNamePart(change.movedTo));
        if (replaced && replaced != entry) { // who deleted it in a list would delete the new one
            factory.RemoveEntry(replaced);
            TellWindows(BrowseHost().OnDirEntriesDeleted, CDirRefTable({replaced}));
        }
        factory.RenameEntry(entry, change.movedTo);
        if (from != to) {
            TellWindows(BrowseHost().OnDirEntriesDeleted, CDirRefTable({entry}));
            TellWindows(BrowseHost().OnDirEntriesAdded, CDirRefTable({entry}));
        }
        if (const auto& tell = BrowseHost().OnDirEntryRenamed)
            tell(entry, change.movedFrom);
        TellWindows(BrowseHost().OnDirEntriesChanged, CDirRefTable({entry})); // no disk tells the lists
    }
    if (!change.touchesFolders)
        return;
    m_transfers.FollowFolder(change.movedFrom, change.movedTo);
    for (const int id : m_syncList.GetIds()) // else the old folder would come again, with all pictures
        if (COnlineSyncFolderRec pair = m_syncList.Get(id);
            orv::IsBelowFolder(ToPath(pair.onlinePath), change.movedFrom)) {
            pair.onlinePath = (change.movedTo + ToPath(pair.onlinePath).mid(change.movedFrom.size()))
                                  .mid(Tree().GetRoot().size() + 1);
            m_syncList.Update(id, pair);
            SaveSyncList();
        }
    Q_EMIT FoldersChanged(from);
    if (from != to)
        Q_EMIT FoldersChanged(to);
}

void COnlineModel::AskForMissedPictures()
{
    CDirRefTable files;
    if (!m_account.IsOffline())
        for (const QString& path : Tree().TakeMissedPreviews())
            files.Add(m_dataManager.GetEntryForPath(path));
    if (!files.IsEmpty())
        Q_EMIT PicturesMissed(files);
}

// ---- changes

void COnlineModel::TellFailure(const QString& why)
{
    if (!why.isEmpty())
        Q_EMIT Failed(why);
}

QString COnlineModel::CheckName(const QString& name, bool isFolder)
{
    static const QString refused = u"\\/:*?\"<>|"_s;
    constexpr qsizetype LongestFolder = 100; // as that of files
    const QString trimmed = name.trimmed();
    if (trimmed.isEmpty())
        return Str(22261, "Enter a name.");
    if (std::ranges::any_of(trimmed, [](QChar c) { return refused.contains(c); }))
        return Str(22262, "A name can't contain any of these characters");
    if (!IsOnlineName(trimmed))
        return Str(22263, "This name can't be used. Enter another name.");
    if (isFolder && trimmed.startsWith(u'.'))
        return Str(21987, "A folder name can't begin with a full stop. Enter another name.");
    return isFolder && trimmed.size() > LongestFolder
        ? Str(295, "The path would be too long. Choose another folder or use shorter names.")
        : QString();
}

void COnlineModel::TellUnreadFolder(OnlineProblem problem)
{
    const bool allWindowsSaySo = problem == OnlineProblem::SessionExpired
        || (m_account.IsOffline() && problem == m_account.Client().GetConnectionProblem());
    if (!allWindowsSaySo)
        TellFailure(Str(269, "The folder couldn't be read.") + u"\n\n"_s + Tree().Describe(problem));
}

void COnlineModel::CreateFolder(const QString& path, const Done& done)
{
    if (const QString fault = CheckName(orv::GetFileNamePart(path), true); !fault.isEmpty())
        return done(fault);
    m_operations.CreateFolder(path, done);
}

void COnlineModel::Rename(const QString& path, const QString& name, const Done& done)
{
    const bool isFolder = Tree().Find(path).value_or(OnlineItem()).isFolder;
    const QString old = orv::GetExtension(path), extension = orv::GetExtension(name);
    const QString fault = CheckName(name, isFolder);
    if (!fault.isEmpty())
        return done(fault);
    if (!isFolder && extension.isEmpty())
        return done(Str(21988, "Enter the file name with its extension."));
    if (!isFolder && !old.isEmpty() && extension.compare(old, Qt::CaseInsensitive) != 0)
        return done(Str(21990, "The extension of a file can't be changed here."));
    m_operations.RenameItem(path, name, done);
}

void COnlineModel::Delete(const QStringList& paths, const Done& done)
{
    m_operations.DeleteItems(paths, [this, done](const QString& problem) {
        done(problem);
        m_account.ReadProfileAgain(); // there is more room now
    });
}

void COnlineModel::SetPublic(const DirEntryRefCountPtr& folder, bool isPublic)
{
    if (GetItem(folder).isPublic != isPublic)
        m_operations.SetFolderAccess(
            folder->GetPath(), isPublic, [this](const QString& problem) { TellFailure(problem); });
}

QString COnlineModel::GetPublicLink(const DirEntryRefCountPtr& folder) const
{
    const int id = GetItem(folder).folderId;
    const bool isRoot = folder == GetRoot();
    if (!isRoot && id <= 0)
        return {};
    QUrl url(m_account.Client().GetService().web.SecureUrl(u"/folders_public.php"_s));
    QUrlQuery query;
    query.addQueryItem(u"profileid"_s, QString::fromLatin1(QUrl::toPercentEncoding(m_account.GetProfile().profileId)));
    if (!isRoot)
        query.addQueryItem(u"folderid"_s, QString::number(id));
    url.setQuery(query);
    return url.toString(QUrl::FullyEncoded);
}

// Those that may go, and of them the ones whose namesakes are replaced. Nothing: the person gave up.
std::optional<QStringList> COnlineModel::AskAboutTaken(
    QWidget* owner, const QStringList& paths, const QString& folder, QStringList& going) const
{
    QStringList replacing;
    QSet<QString> replaced;
    FileDecision decision;
    for (const QString& path : paths) {
        const QString taken = Tree().FindTaken(folder, orv::GetFileNamePart(path)), there = PathCombine(folder, taken);
        const OnlineItem item = Tree().Find(path).value_or(OnlineItem());
        // Of several with one name, from several folders, one replaces: the service refuses the others.
        if (!taken.isEmpty() && !item.isFolder && there != path && !replaced.contains(taken)) {
            const OnlineItem old = Tree().Find(there).value_or(OnlineItem());
            if (!decision.forAll)
                decision = AskOnlineCollision(owner, orv::ToDisplayName(taken),
                    {.entry = m_dataManager.GetEntryForPath(there),
                        .size = int64_t(old.size),
                        .modified = orv::ToQDateTime(old.modified)},
                    {.entry = m_dataManager.GetEntryForPath(path),
                        .size = int64_t(item.size),
                        .modified = orv::ToQDateTime(item.modified)},
                    paths.size() > 1);
            if (decision.answer == FileOpAnswer::Cancel)
                return {};
            if (decision.answer != FileOpAnswer::Replace)
                continue;
            replacing << path;
            replaced << taken;
        }
        going << path;
    }
    return replacing;
}

void COnlineModel::CopyOrMove(QWidget* owner, const CDirRefTable& entries, const DirEntryRefCountPtr& folder,
    bool moves, const std::function<void()>& moved)
{
    const QString target = folder->GetPath();
    QStringList paths = ToPaths(entries);
    erase_if(paths, [&](const QString& path) { return orv::GetParentPath(path) == target; });
    if (paths.isEmpty()) // the service keeps the name of a copy
        return moves ? moved() : TellFailure(Str(295540, "These files are in this folder already."));
    if (std::ranges::any_of(paths, [&](const QString& path) { return orv::IsBelowFolder(target, path); }))
        return TellFailure(Str(295515, "A folder can't be put into itself."));
    const auto go = [this, owner = QPointer(owner), paths, target, moves, moved] {
        QStringList going;
        const auto replacing = AskAboutTaken(owner, paths, target, going);
        if (!replacing || going.isEmpty() || Get() != this)
            return;
        const auto done = [this, going, moved](const QString& problem) {
            TellFailure(problem);
            if (!std::ranges::all_of(going, [](const QString& path) { return Tree().Find(path).has_value(); }))
                moved();
        };
        moves ? m_operations.MoveItems(going, target, *replacing, done)
              : m_operations.CopyItems(going, target, *replacing, done);
    };
    // Names that are taken there have to be known.
    Tree().Load(target, Listing::MayBeKnown, [this, port = m_port, go](OnlineProblem problem) {
        port.Post([this, go, problem] { problem == OnlineProblem::None ? go() : TellUnreadFolder(problem); });
    });
}

uint32_t COnlineModel::LoadPreview(const DirEntryRefCountPtr& file, const Preview& done)
{
    const uint32_t request = m_account.Client().GetStorage().GetAssetLargePreview(
        Tree().ToClientPath(file->GetPath()), [port = m_port, done](const COSAccessResults& results) {
            const bool hasNone = results.problem == OnlineProblem::None || results.problem == OnlineProblem::Refused;
            const QString problem = hasNone ? QString() : Tree().Describe(results.problem);
            if (results.status != OnlineStatus::Cancelled)
                port.Post([done, picture = results.preview, problem] { done(picture, problem); });
        });
    if (request == 0)
        done({}, Tree().Describe(OnlineProblem::SessionExpired));
    return request;
}

void COnlineModel::CancelPreview(uint32_t request)
{
    m_account.Client().GetStorage().CancelRequest(request);
}

// ---- transfers

bool COnlineModel::UploadEntries(QWidget* owner, const CDirRefTable& entries, const DirEntryRefCountPtr& folder)
{
    return !m_transfers
                .UploadEntries(owner, entries, folder->GetPath(), m_transfers.GetUsualUploadType(),
                    COnlineTransferController::Failures::AreTold)
                .empty();
}

bool COnlineModel::DownloadEntries(QWidget* owner, const CDirRefTable& entries, const DirEntryRefCountPtr& localFolder)
{
    if (localFolder->GetFolderKind() != FolderKind::FileSystem) { // a private one would hold them for all to read
        TellFailure(Str(290, "The files can't be downloaded to this folder. Choose another folder."));
        return false;
    }
    return !m_transfers.DownloadEntries(owner, ToPaths(entries), localFolder->GetPath()).empty();
}

bool COnlineModel::Transfer(QWidget* owner, const CDirRefTable& entries, const DirEntryRefCountPtr& folder, bool moves,
    const std::function<void()>& began)
{
    const CDirRefTable online = entries.Filter(&IsOnline);
    const bool isTarget = folder && IsOnline(*folder);
    if (!isTarget && online.IsEmpty())
        return false;
    if (!isTarget) {
        if (DownloadEntries(owner, online, folder))
            began();
        return true;
    }
    CDirRefTable local = entries;
    local.RemoveEntries(online);
    if (!online.IsEmpty())
        CopyOrMove(owner, online, folder, moves, began);
    if (!local.IsEmpty() && UploadEntries(owner, local, folder))
        began();
    return true;
}

// ---- synchronised folders

QString COnlineModel::GetSyncFile() const
{
    return PathCombine(m_account.Options().Get<orv::COnlineOptions>()->GetTempFolder(),
        u"OnlineSyncList-%1-%2.dat"_s.arg(
            m_account.Client().GetService().GetKey(), m_account.Client().GetLogin().GetUserId()));
}

void COnlineModel::SaveSyncList()
{
    m_files.start([this, port = m_port, path = GetSyncFile(), bytes = m_syncList.ToBytes()] {
        if (!WriteOnlineFile(path, bytes))
            port.Post([this] {
                TellFailure(
                    Str(295516, "The list of synchronised folders can't be kept: the disk is full, or the work"));
            });
    });
    Q_EMIT SyncListChanged();
}

bool COnlineModel::StartSync(const std::vector<int>& ids)
{
    if (IsSyncing())
        return false;
    std::vector<std::pair<int, COnlineSyncFolderRec>> pairs;
    QStringList refused;
    for (const int id : ids)
        if (std::ranges::count(m_syncList.GetIds(), id) > 0) {
            const COnlineSyncFolderRec& pair = m_syncList.Get(id);
            if (const int first = m_syncList.FindFirstUploader(id); first != id)
                refused << orv::ToDisplayName(pair.localPath) + u'\n'
                        + Str(295625,
                            "This online folder is already synchronised with “%1”. Choose another online folder.")
                              .arg(orv::ToDisplayName(m_syncList.Get(first).localPath));
            else
                pairs.emplace_back(id, pair);
        }
    const auto change = [this, pairs](int id, const auto& edit) {
        if (std::ranges::count(m_syncList.GetIds(), id) == 0)
            return;
        COnlineSyncFolderRec pair = m_syncList.Get(id);
        const COnlineSyncFolderRec& old
            = std::ranges::find(pairs, id, [](const auto& each) { return each.first; })->second;
        if (pair.localPath != old.localPath || pair.onlinePath != old.onlinePath)
            return; // it has got other folders meanwhile, whose pictures nobody has compared yet
        edit(pair);
        m_syncList.Update(id, pair);
        SaveSyncList();
    };
    m_sync = m_threads.Start(u"Folder synchronisation"_s, [this, port = m_port, pairs, refused, change](auto& quit) {
        bool isDone = refused.isEmpty();
        QStringList told = refused, newFilms; // at the end in one message: nobody wants one for each pair
        std::map<int, QSet<QString>> films;
        for (const auto& [id, pair] : pairs) {
            CFolderSync sync(pair, m_dataManager, m_transfers, m_operations, port, quit.GetStopToken());
            const QString problem = sync.Run();
            if (quit.IsQuitRequested() || sync.IsGivenUp()) {
                isDone = false;
                break;
            }
            if (const QString older = sync.DescribeOlder(); !older.isEmpty())
                told << older;
            if (sync.IsAgreed())
                port.Post([change, id = id, type = int(sync.GetUploadType()), kept = sync.GetKept()] {
                    change(id, [&](COnlineSyncFolderRec& now) {
                        now.lastUploadType = now.lastUploadType == 0 ? type : now.lastUploadType;
                        now.kept = kept;
                    });
                });
            if (!problem.isEmpty()) {
                told << problem;
                isDone = false;
                continue;
            }
            newFilms << sync.GetNewFilms();
            films[id] = sync.GetFilms();
            port.Post([change, id = id, type = int(sync.GetUploadType())] {
                change(id, [type](COnlineSyncFolderRec& now) {
                    now.lastUploadType = type;
                    now.lastSynchronised = FormatTimeAsOnlineTime(std::time(nullptr));
                });
            });
        }
        told.removeDuplicates(); // such as a lost connection
        if (!newFilms.isEmpty())
            told << CFolderSync::DescribeFilms(newFilms);
        port.Post([this, isDone, told, films, change] {
            for (const auto& [id, known] : films)
                change(id, [&known](COnlineSyncFolderRec& now) { now.toldFilms = known; });
            TellFailure(told.join(u"\n\n"_s));
            m_sync = 0;
            Q_EMIT SyncEnded(isDone);
        });
    });
    return m_sync != 0;
}

void COnlineModel::CancelSync()
{
    m_threads.QuitThread(m_sync, false);
}

// ---- IOnlineStorage

void COnlineModel::OnSignedIn()
{
    m_transfers.Open(); // first: what a lost session has left ends in it, and with that the folders of before
    // After a lost session, what people have paused was their wish a moment ago.
    m_isOfferDue = std::exchange(m_lostUser, {}) != m_account.Options().Get<orv::COnlineOptions>()->lastUserName;
    m_shown = {};
    Tree().Open(m_account.Client(), m_account.GetProfile().screenName);
    m_syncList.Clear();
    m_files.start([this, port = m_port, path = GetSyncFile()] {
        const auto bytes = ReadOnlineFile(path);
        COnlineSyncList list;
        const bool isGood = bytes && list.FromBytes(*bytes);
        if (!isGood)
            static_cast<void>(orv::RenameFile(path, path + u".damaged"_s, orv::IfThere::Replace));
        port.Post([this, path, list, isGood] {
            if (path != GetSyncFile())
                return;
            m_syncList = list;
            Q_EMIT SyncListChanged();
            if (!isGood)
                TellFailure(Str(295517, "The list of synchronised folders was damaged. It was put aside as “%1”.")
                                .arg(orv::GetFileNamePart(path) + u".damaged"_s));
        });
    });
    Q_EMIT TreeReplaced();
}

bool COnlineModel::MayEnd(OnlineLeave why, QWidget* owner)
{
    const auto options = m_account.Options().Get<orv::COnlineOptions>();
    if (!m_transfers.IsRunning() || options->pauseTransfersOnShutdown)
        return true;
    MessageAnswer remembered = MessageAnswer::None;
    const bool closes = why == OnlineLeave::Close;
    const QString text = closes
        ? Str(249, "Files are still being transferred. If you close MirellDesk now, the transfers are paused. Close")
        : Str(273, "Files are still being transferred. If you sign out now, the transfers are paused. Sign out");
    const bool agrees = MirellMessageBox(owner, text, MessageButtons::OkCancel, MessageIcon::Question,
                            {.action = closes ? Str(59006, "Close") : Str(295624, "Sign out"),
                                .title = Str(266, "Pause transfers"),
                                .checkText = Str(295518, "Don't ask again"),
                                .remembered = &remembered,
                                .checkDisablesCancel = true})
        == MessageAnswer::Ok;
    if (agrees && remembered == MessageAnswer::Ok) {
        options->pauseTransfersOnShutdown = true;
        options->Save();
    }
    return agrees;
}

void COnlineModel::End(OnlineLeave why, std::function<void()> then)
{
    CancelSync();
    if (why == OnlineLeave::Expired)
        m_lostUser = m_account.Options().Get<orv::COnlineOptions>()->lastUserName;
    const bool waits = why == OnlineLeave::Close || why == OnlineLeave::NewAddress;
    m_transfers.Close(waits, why == OnlineLeave::Expired, [this, why, then = std::move(then)] {
        const DirEntryRefCountPtr root = why == OnlineLeave::Close ? DirEntryRefCountPtr() : GetRoot();
        m_shown = {};
        Tree().Close();
        if (root) { // windows leave what they can't show any more
            m_dataManager.RemoveEntry(root, false);
            TellWindows(BrowseHost().OnDirEntriesDeleted, CDirRefTable({root}));
        }
        Q_EMIT TreeReplaced();
        then();
    });
}

bool COnlineModel::OfferPausedTransfers(QWidget* owner)
{
    if (m_transfers.IsLoading())
        return false;
    if (!std::exchange(m_isOfferDue, false) || !m_transfers.HasLeft())
        return true;
    const auto options = m_account.Options().Get<orv::COnlineOptions>();
    if (!options->resumeTransfersOnStartup) {
        MessageAnswer remembered = MessageAnswer::None;
        const QPointer self(this);
        if (MirellMessageBox(owner, Str(262, "Some transfers were paused when you last signed out. Resume them now?"),
                MessageButtons::OkCancel, MessageIcon::Question,
                {.action = Str(295519, "Resume"),
                    .title = Str(263, "Resume transfers"),
                    .checkText = Str(295518, "Don't ask again"),
                    .remembered = &remembered,
                    .checkDisablesCancel = true})
                != MessageAnswer::Ok
            || !self)
            return true;
        if (remembered == MessageAnswer::Ok) {
            options->resumeTransfersOnStartup = true;
            options->Save();
        }
    }
    m_transfers.ResumeLeft();
    return true;
}

QString COnlineModel::ToPath(const QString& folder) const
{
    return folder.isEmpty() ? Tree().GetRoot() : PathCombine(Tree().GetRoot(), folder);
}

OnlineFolder COnlineModel::GetCurrentFolder() const
{
    const DirEntryRefCountPtr shown = GetShownFolder();
    return shown ? OnlineFolder{uint32_t(std::max(0, GetItem(shown).folderId)),
               shown->GetPath().mid(Tree().GetRoot().size() + 1)}
                 : OnlineFolder();
}

void COnlineModel::OpenFolder(const QString& path)
{
    Browse(m_dataManager.GetEntryForPath(ToPath(path)));
}

void COnlineModel::ReadAgain(const std::vector<uint32_t>& folderIds)
{
    if (folderIds.empty())
        return Refresh(GetShownFolder());
    for (const uint32_t id : folderIds)
        if (const QString path = Tree().FindById(int(id)); !path.isEmpty())
            Refresh(m_dataManager.GetEntryForPath(path));
}

void COnlineModel::ListFolders(const QString& path, std::function<void(orv::Result<std::vector<OnlineFolder>>)> then)
{
    Tree().Load(
        ToPath(path), Listing::IsNew, [this, port = m_port, path, then = std::move(then)](OnlineProblem problem) {
            port.Post([this, path, then, problem] {
                const auto children = Tree().GetChildren(ToPath(path));
                if (problem != OnlineProblem::None || !children) {
                    const bool isSignedOut = problem == OnlineProblem::None || problem == OnlineProblem::Cancelled;
                    const QString why = Tree().Describe(isSignedOut ? OnlineProblem::SessionExpired : problem);
                    return then(orv::Failure(why.toStdString(), 0));
                }
                std::vector<OnlineFolder> folders;
                for (const auto& [name, item] : *children)
                    if (item.isFolder)
                        folders.push_back(
                            {uint32_t(std::max(0, item.folderId)), path.isEmpty() ? name : path + u'/' + name});
                then(folders);
            });
        });
}

void COnlineModel::Upload(
    const CDirRefTable& files, const QString& folder, UploadType type, std::function<void(std::vector<uint32_t>)> then)
{
    then(m_transfers.UploadEntries(
        QApplication::activeWindow(), files, ToPath(folder), type, COnlineTransferController::Failures::AreLookedAt));
}
