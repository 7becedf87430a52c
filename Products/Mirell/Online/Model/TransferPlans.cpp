#include "Products/Mirell/Online/Model/TransferPlans.h"

#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"
#include "Products/Mirell/Online/Model/COnlineDataTree.h"
#include "Products/Mirell/Online/Packages/COnlineUploadPackager.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"

using namespace Qt::StringLiterals;
using orv::GetExtension;
using orv::PathCombine;

namespace {

constexpr qsizetype s_longestBase = 100; // of a name online, without its extension

// A converted picture says so behind its own name.
QString MakeOnlineName(const IDirEntry& file, UploadType type)
{
    const QString name = ShortenOnlineName(file.GetName());
    return type != UploadType::Original && GetExtension(name).toLower() != u"jpg" ? name + u".jpg"_s : name;
}

class CUploadPlanner {
public:
    CUploadPlanner(const UploadRules& rules, const GoesOn& goesOn)
        : m_rules(rules)
        , m_goesOn(goesOn)
    {
    }

    void Add(const DirEntryRefCountPtr& entry, const QString& above)
    {
        const bool isChosen = above.isEmpty();
        if (!m_goesOn())
            return;
        if (entry->IsFolder())
            return AddFolder(entry, above);
        if (!IsUploadable(*entry, m_rules)) {
            if (isChosen || entry->IsVideo()) // who uploads a folder means its films, but not the notes of programs
                plan.refused << entry->GetDisplayName();
            if (entry->IsVideo())
                plan.refusedFilms << entry->GetPath();
            return;
        }
        const UploadType type = entry->IsVideo() || !entry->IsImage() ? UploadType::Original : m_rules.type;
        const QString wanted = MakeOnlineName(*entry, type);
        if (!IsOnlineName(wanted)) {
            plan.badNames << entry->GetDisplayName();
            return;
        }
        // Two that only differ in letter case, or behind what was cut, are one name to the service.
        const QString name = orv::MakeUniqueName(
            PathCombine(above, wanted), u' ', [this](const QString& one) { return !m_names.contains(one.toLower()); });
        m_names.insert(name.toLower());
        plan.files.push_back({entry->GetPath(), name, type, entry->GetFileSize(LoadMode::CatalogOrFile).value_or(0),
            GetLastChange(entry->GetPath()), name != PathCombine(above, wanted)});
    }

    UploadPlan plan;

private:
    void AddFolder(const DirEntryRefCountPtr& folder, const QString& above)
    {
        if (!IsOnlineName(folder->GetName())) {
            plan.badNames << folder->GetDisplayName();
            return;
        }
        const QString name = PathCombine(above, folder->GetName());
        const size_t before = plan.files.size();
        CDirRefTable children;
        if (!folder->EnumerateChildren(children, [this](const CDirRefTable&) { return m_goesOn(); }))
            plan.unread << folder->GetDisplayPath();
        for (const DirEntryRefCountPtr& child : children)
            if (!child->GetName().startsWith(u'.') && !child->IsHidden() && !IsSpecialFolderName(child->GetName())
                && !(child->IsLink() && child->IsFolder())) // it may lead up again
                Add(child, name);
        if (above.isEmpty() && plan.files.size() == before)
            plan.emptyFolders << name;
    }

    const UploadRules& m_rules;
    const GoesOn& m_goesOn;
    QSet<QString> m_names;
};

// A camera file that would take over the sidecar of a JPEG here gets a number, and so does a picture whose namesake
// comes from another folder. The number is none that is online: the file of that name may come, too.
QString FindPlace(const QString& folder, const QString& onlinePath, const DownloadPlaces& coming)
{
    const auto isFree = [&](const QString& one) {
        return coming.value(one.toLower(), onlinePath) == onlinePath && FindSidecarsTakenOverBy(one).isEmpty();
    };
    const QString target = PathCombine(folder, orv::GetFileNamePart(onlinePath));
    return isFree(target) ? target : orv::MakeUniqueName(target, u'_', [&](const QString& one) {
        return isFree(one) && !orv::FileExists(one)
            && COnlineDataTree::Get().FindTaken(orv::GetParentPath(onlinePath), orv::GetFileNamePart(one)).isEmpty();
    });
}

} // namespace

QString ShortenOnlineName(const QString& name)
{
    const QString extension = GetExtension(name);
    return extension.isEmpty() ? name : name.chopped(extension.size() + 1).left(s_longestBase) + u'.' + extension;
}

bool IsUploadable(const IDirEntry& file, const UploadRules& rules)
{
    if (file.IsVideo()) {
        const int most = rules.largestVideoMegabytes;
        const int64_t megabytes = file.GetFileSize(LoadMode::Loaded).value_or(0) >> 20;
        return GetExtension(file.GetName()).toLower() == u"mp4" && most != 0 && (most < 0 || most > megabytes);
    }
    return rules.takesAllFiles || (file.IsImage() && !file.IsAudio());
}

UploadPlan PlanUploads(const CDirRefTable& entries, const UploadRules& rules, const GoesOn& goesOn)
{
    CUploadPlanner planner(rules, goesOn);
    for (const DirEntryRefCountPtr& entry : entries)
        planner.Add(entry->IsLink() && entry->GetLinkTarget() ? entry->GetLinkTarget() : entry, {});
    return std::move(planner.plan);
}

DownloadPlan PlanDownloads(
    const QStringList& onlinePaths, const QString& localFolder, DownloadPlaces coming, const GoesOn& goesOn)
{
    COnlineDataTree& tree = COnlineDataTree::Get();
    DownloadPlan plan;
    const std::function<void(const QString&, const QString&)> add = [&](const QString& path, const QString& folder) {
        const auto item = tree.Find(path);
        if (!item || item->work == OnlineWork::Uploading || !goesOn() || !plan.problem.isEmpty())
            return;
        if (!item->isFolder) {
            const QString local = FindPlace(folder, path, coming);
            coming[local.toLower()] = path;
            const auto there = orv::GetFileInfo(local);
            return plan.files.push_back(
                {path, local, int64_t(item->size), item->modified, there ? std::optional(*there) : std::nullopt});
        }
        if (const OnlineProblem problem = tree.LoadAndWait(path, COnlineDataTree::Listing::IsNew, goesOn);
            problem != OnlineProblem::None) {
            plan.problem = tree.Describe(problem);
            return;
        }
        const QString local = PathCombine(folder, orv::GetFileNamePart(path));
        if (const auto made = orv::CreateFolders(local); !made) {
            plan.problem = orv::Str(290, "The files can't be downloaded to this folder. Choose another folder.");
            return;
        }
        for (const auto& [name, child] : tree.GetChildren(path).value_or(COnlineDataTree::Items()))
            add(PathCombine(path, name), local);
    };
    const auto folder = orv::GetFileInfo(localFolder + u"/."_s);
    if (!folder || !orv::IsFolderWritable(localFolder))
        plan.problem = orv::Str(290, "The files can't be downloaded to this folder. Choose another folder.");
    else
        plan.drive = folder->device;
    for (const QString& path : onlinePaths)
        add(path, localFolder);
    return plan;
}
