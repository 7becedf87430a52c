#include "Products/Mirell/Online/Model/COnlineItemOperations.h"

#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/OnlineClient/COnlineClientContext.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"

using namespace Qt::StringLiterals;
using orv::GetFileNamePart;
using orv::GetParentPath;
using orv::PathCombine;
using orv::Str;
using Operation = COSAItem::Operation;

namespace {

COnlineDataTree& Tree()
{
    return COnlineDataTree::Get();
}

QStringList ToClientPaths(const QStringList& paths)
{
    QStringList result;
    for (const QString& path : paths)
        result << Tree().ToClientPath(path);
    return result;
}

} // namespace

// One command of the person: several requests, and one answer.
struct COnlineItemOperations::Batch {
    void Refuse(const QString& path, const QString& reason)
    {
        refused << orv::ToDisplayName(GetFileNamePart(path));
        why = reason;
    }
    void End()
    {
        if (--left == 0 && done)
            done(Explain());
    }
    [[nodiscard]] QString Explain() const
    {
        constexpr qsizetype Most = 9;
        if (refused.isEmpty())
            return {};
        QStringList lines = refused.first(std::min(Most, refused.size()));
        if (refused.size() > Most)
            lines << u"…"_s;
        return what + u"\n\n"_s + lines.join(u'\n') + u"\n\n"_s + why;
    }

    QString what, why;
    QStringList refused;
    Done done;
    int left = 1; // requests, and the command itself
};

COnlineItemOperations::COnlineItemOperations(COnlineClientContext& client, QObject& owner)
    : m_client(client)
    , m_port(&owner)
{
}

// All or nothing: what is worked on already can't be touched. Uploads into a folder would go on under its old name.
std::shared_ptr<COnlineItemOperations::Batch> COnlineItemOperations::Begin(
    const QString& what, const QStringList& paths, Done done, bool touchesInside) const
{
    auto batch = std::make_shared<Batch>();
    batch->what = what;
    batch->done = std::move(done);
    for (const QString& path : paths)
        if (const auto item = Tree().Find(path);
            !item || item->work != OnlineWork::None || (touchesInside && Tree().IsWorkedIn(path)))
            batch->Refuse(path,
                item ? Str(21984, "This item is being changed. Try again when the running operation")
                     : Str(295506, "The file isn't there any more."));
    return batch;
}

// `apply` is called for each path that the service has done.
void COnlineItemOperations::Start(const std::shared_ptr<Batch>& batch, const COSAItem& request,
    const QStringList& paths, std::function<void(const QString& path, const COSAccessResults&)> apply)
{
    if (paths.isEmpty())
        return;
    const auto take = [this, batch, request, paths, apply = std::move(apply)](const COSAccessResults& results) {
        const QString why
            = DescribeOnlineProblem(results.problem == OnlineProblem::None ? OnlineProblem::Refused : results.problem,
                m_client.GetService().api.name);
        for (qsizetype i = 0; i < paths.size(); ++i) {
            const auto at = static_cast<size_t>(i);
            Tree().SetWork(paths[i], OnlineWork::None);
            if (results.status == OnlineStatus::Succeeded
                || (results.status == OnlineStatus::Refused && at < results.isItemDone.size()
                    && results.isItemDone[at]))
                apply(paths[i], results);
            else
                batch->Refuse(paths[i], why);
        }
        if (results.status == OnlineStatus::Failed      // nobody knows what it has done
            || results.status == OnlineStatus::Refused) // another computer may have moved it
            for (const QString& folder : {GetParentPath(paths[0]), Tree().FromClientPath(request.target)})
                if (Tree().IsKnown(folder))
                    Tree().Load(folder, COnlineDataTree::Listing::IsAskedNow, [](OnlineProblem) {});
        batch->End();
    };
    for (const QString& path : paths)
        Tree().SetWork(path, OnlineWork::OnItself);
    ++batch->left;
    const auto post
        = [port = m_port, take](const COSAccessResults& results) { port.Post([take, results] { take(results); }); };
    if (m_client.GetStorage().Post(request, post) == 0) {
        COSAccessResults none;
        none.problem
            = m_client.GetLogin().GetSession().IsSignedIn() ? OnlineProblem::Name : OnlineProblem::SessionExpired;
        none.status = OnlineStatus::Cancelled;
        take(none);
    }
}

void COnlineItemOperations::CreateFolder(const QString& path, Done done)
{
    const auto batch = Begin(Str(244, "The folder couldn't be created."), {}, std::move(done));
    if (!Tree().FindTaken(GetParentPath(path), GetFileNamePart(path)).isEmpty())
        batch->Refuse(path, Str(21983, "There is already a folder with this name. Enter another name."));
    else
        Start(batch, {Operation::CreateOnlineFolder, ToClientPaths({path})}, {path},
            [now = orv::ToFileTime(QDateTime::currentDateTimeUtc())](
                const QString& made, const COSAccessResults& results) {
                Tree().Put(made, {.isFolder = true, .folderId = results.folderId, .modified = now, .created = now});
            });
    batch->End();
}

void COnlineItemOperations::RenameItem(const QString& path, const QString& name, Done done)
{
    const QString folder = GetParentPath(path), target = PathCombine(folder, name);
    const auto batch = Begin(Str(241, "The item couldn't be renamed."), {path}, std::move(done));
    const bool isFolder = Tree().Find(path).value_or(OnlineItem()).isFolder;
    if (const QString taken = Tree().FindTaken(folder, name); !taken.isEmpty() && taken != GetFileNamePart(path))
        batch->Refuse(path,
            isFolder ? Str(21983, "There is already a folder with this name. Enter another name.")
                     : Str(21982, "There is already a file with this name. Enter another name."));
    if (batch->refused.isEmpty())
        Start(batch,
            {isFolder ? Operation::RenameOnlineFolder : Operation::RenameOnlineAsset, ToClientPaths({path}),
                Tree().ToClientPath(target)},
            {path}, [target](const QString& old, const COSAccessResults&) { Tree().Move(old, target); });
    batch->End();
}

void COnlineItemOperations::DeleteItems(const QStringList& paths, Done done)
{
    const auto batch = Begin(Str(242, "The items couldn't be deleted."), paths, std::move(done));
    if (batch->refused.isEmpty())
        for (const bool folders : {true, false}) {
            const QStringList some = Tree().Filter(paths, folders);
            Start(batch,
                {folders ? Operation::DeleteMultiOnlineFolders : Operation::DeleteMultiOnlineAssets,
                    ToClientPaths(some)},
                some, [](const QString& path, const COSAccessResults&) { Tree().Remove(path); });
        }
    batch->End();
}

void COnlineItemOperations::SetFolderAccess(const QString& path, bool isPublic, Done done)
{
    const auto batch
        = Begin(Str(295502, "Who may see the folder couldn't be changed."), {path}, std::move(done), false);
    if (batch->refused.isEmpty())
        Start(batch, {.operation = Operation::SetFolderPublic, .paths = ToClientPaths({path}), .isPublic = isPublic},
            {path}, [isPublic](const QString& folder, const COSAccessResults&) {
                if (auto item = Tree().Find(folder)) {
                    item->isPublic = isPublic;
                    Tree().Put(folder, *item);
                }
            });
    batch->End();
}

// ---- copying and moving

QString COnlineItemOperations::MakeUniqueName(const QString& folder, const QString& name, const QStringList& others)
{
    return orv::MakeUniqueName(name, u' ', [&](const QString& one) {
        return Tree().FindTaken(folder, one).isEmpty() && !others.contains(one, Qt::CaseInsensitive);
    });
}

void COnlineItemOperations::CopyItems(
    const QStringList& paths, const QString& folder, const QStringList& replacing, Done done)
{
    const auto batch = Begin(Str(295503, "The items couldn't be copied."), paths, std::move(done));
    if (batch->refused.isEmpty()) {
        const auto apply = [folder](const QString& path, const COSAccessResults&) {
            if (auto copy = Tree().Find(path)) {
                copy->folderId = 0; // the service knows another one, and tells it in the next listing
                Tree().Put(PathCombine(folder, GetFileNamePart(path)), *copy);
                if (copy->isFolder)
                    Tree().Load(folder, COnlineDataTree::Listing::IsNew, [](OnlineProblem) {});
            }
        };
        // Replacing a folder would mean losing all that is in it.
        for (const QString& path : Tree().Filter(paths, true))
            if (!Tree().FindTaken(folder, GetFileNamePart(path)).isEmpty())
                batch->Refuse(path, Str(295504, "There is already a folder with this name. Rename one of them first."));
            else
                Start(batch, {Operation::CopyOnlineFolder, ToClientPaths({path}), Tree().ToClientPath(folder)}, {path},
                    apply);
        TransferFiles(batch, Operation::CopyMultiOnlineAssets, Tree().Filter(paths, false), folder, replacing, apply);
    }
    batch->End();
}

void COnlineItemOperations::MoveItems(
    const QStringList& paths, const QString& folder, const QStringList& replacing, Done done)
{
    const auto batch = Begin(Str(243, "The items couldn't be moved."), paths, std::move(done));
    if (batch->refused.isEmpty()) {
        const QStringList folders = Tree().Filter(paths, true);
        QStringList names;
        for (const QString& path : folders)
            names << MakeUniqueName(folder, GetFileNamePart(path), names);
        Start(batch, {Operation::MoveMultiOnlineFolders, ToClientPaths(folders), Tree().ToClientPath(folder), names},
            folders, [=](const QString& path, const COSAccessResults&) {
                Tree().Move(path, PathCombine(folder, names[folders.indexOf(path)]));
            });
        TransferFiles(batch, Operation::MoveMultiOnlineAssets, Tree().Filter(paths, false), folder, replacing,
            [folder](const QString& path, const COSAccessResults&) {
                Tree().Move(path, PathCombine(folder, GetFileNamePart(path)));
            });
    }
    batch->End();
}

// Only what the person has agreed to lose is replaced, whatever has come there since.
void COnlineItemOperations::TransferFiles(const std::shared_ptr<Batch>& batch, Operation operation,
    const QStringList& files, const QString& folder, const QStringList& replacing, const Apply& apply)
{
    QStringList some[2];
    for (const QString& path : files)
        some[replacing.contains(path)] << path;
    for (const bool replaces : {false, true})
        Start(batch, {operation, ToClientPaths(some[replaces]), Tree().ToClientPath(folder), {}, replaces},
            some[replaces], apply);
}
