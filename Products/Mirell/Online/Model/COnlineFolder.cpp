#include "Products/Mirell/Online/Model/COnlineFolder.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"
#include "Products/Mirell/Shell/IApplication.h"

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::Str;
using Change = orv::ContainedChange;

namespace {

// The answer of an operation that begins on the window's thread. For workers.
orv::Result<> Await(const std::function<void(COnlineModel&, COnlineModel::Done)>& begin)
{
    std::future<QString> answered;
    if (Application()) {
        auto answer = std::make_shared<std::promise<QString>>(); // only what is under way holds it
        answered = answer->get_future();
        Application()->Port().Post([begin, answer = std::move(answer)] {
            const auto done = [answer](const QString& problem) { answer->set_value(problem); };
            if (COnlineModel* const model = COnlineModel::Get())
                begin(*model, done);
            else
                done(Str(264, "You are signed out"));
        });
    }
    try {
        // Whoever asked says himself what wasn't done, and to which file if it was only one.
        const QString problem = answered.get(), names = problem.section(u"\n\n"_s, 1, 1);
        const QString why = problem.section(u"\n\n"_s, names.contains(u'\n') ? 1 : 2);
        return problem.isEmpty() ? orv::Result<>() : orv::Failure((why.isEmpty() ? problem : why).toStdString(), 0);
    } catch (const std::future_error&) { // signed out meanwhile
        return orv::Failure("cancelled", ECANCELED);
    }
}

} // namespace

void COnlineFolder::Join()
{
    orv::AddContainedFiles(COnlineDataTree::Get());
    AddFolderMaker([](const IDirEntry& entry) {
        return COnlineDataTree::Get().Has(entry.GetPath()) ? std::make_shared<COnlineFolder>(entry.GetDataManager())
                                                           : nullptr;
    });
}

// One that nobody has looked into may have some: trees ask this for each folder that they show.
bool COnlineFolder::HasChildren(const IDirEntry& folder, bool /*archivesToo*/, bool /*hiddenToo*/)
{
    const auto children = COnlineDataTree::Get().GetChildren(folder.GetPath());
    return !children || std::ranges::any_of(*children, [](const auto& child) { return child.second.isFolder; });
}

bool COnlineFolder::CanCreateFiles(const IDirEntry& folder, QString* error)
{
    const bool isThere = COnlineDataTree::Get().Find(folder.GetPath()).has_value();
    if (!isThere && error)
        *error = Str(264, "You are signed out");
    return isThere;
}

DirEntryRefCountPtr COnlineFolder::CreateFolder(const DirEntryRefCountPtr& folder, const QString& name, QString* error)
{
    const Change change{Change::Kind::AddFolder, name};
    if (const auto made = ChangeChildren(*folder, {&change, 1}, {}); !made) {
        if (error)
            *error = QString::fromStdString(made.error().message);
        return {};
    }
    return m_pDataManager->GetEntryFactory().GetChildEntry(folder, name);
}

orv::Result<> COnlineFolder::ChangeChildren(
    const IDirEntry& folder, std::span<const Change> changes, const ChangeProgress& /*progress*/)
{
    const auto at = [path = folder.GetPath()](const QString& below) { return orv::PathCombine(path, below); };
    QStringList removed;
    for (const Change& change : changes) {
        orv::Result<> done;
        switch (change.kind) {
        case Change::Kind::Remove:
            removed << at(change.name);
            break;
        case Change::Kind::AddFolder:
            done = Await([path = at(change.name)](auto& model, auto then) { model.CreateFolder(path, then); });
            break;
        case Change::Kind::Rename:
            done = Await([path = at(change.name), name = orv::GetFileNamePart(change.newName)](
                             auto& model, auto then) { model.Rename(path, name, then); });
            break;
        case Change::Kind::Add:
            return orv::Failure(Str(295505, "Files get into the online storage by uploading them.").toStdString(), 0);
        }
        if (!done)
            return done;
    }
    return removed.isEmpty() ? orv::Result<>()
                             : Await([removed](auto& model, auto then) { model.Delete(removed, then); });
}

EntryCapabilities COnlineFolder::GetCapabilities(const IDirEntry& child) const
{
    const auto item = COnlineDataTree::Get().Find(child.GetPath());
    const bool isIdle = item && item->work == OnlineWork::None;
    return {.canDelete = isIdle, .canRename = isIdle, .canMove = isIdle, .canCopy = isIdle};
}
