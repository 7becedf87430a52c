#include "Products/Mirell/CatalogItems/AssignmentJob.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int FilesAtOnce = 500; // between two looks at Cancel

class Runner {
public:
    Runner(const AssignmentJob& job, CDataManager& data)
        : m_job(job)
        , m_data(data)
    {
    }

    bool Run()
    {
        const bool makesItems = m_job.folders != FolderChoice::Files && m_job.folders != FolderChoice::Skip;
        CatalogBranches siblings;
        if (makesItems)
            siblings = GetChildren(ReadBranches(m_data, m_job.item.kind), m_job.item.id);
        const bool isMark = m_job.item.kind == CatalogKind::Rating || m_job.item.kind == CatalogKind::Label;
        CDirRefTable files;
        for (const auto& entry : m_job.entries) {
            if (!entry->IsFolder())
                files.Add(entry);
            else if (m_job.folders == FolderChoice::Files)
                files.AppendTable((isMark ? ListAllBelow(entry) : List(entry)).files);
            else if (makesItems && !MakeItemOf(entry, m_job.item.id, siblings))
                return false;
        }
        return Change(m_job.item, files);
    }

private:
    struct Listing {
        CDirRefTable files, folders;
    };

    bool GoesOn() { return m_goesOn = m_goesOn && m_job.progress(m_done, m_total); }

    Listing List(const DirEntryRefCountPtr& folder)
    {
        CDirRefTable children;
        if (!folder->EnumerateChildren(children, [this](const CDirRefTable&) { return GoesOn(); }) && m_goesOn)
            m_job.cantRead(folder->GetPath());
        Listing listing;
        for (const auto& child : children) {
            if (child->IsHidden() || child->IsXmpFile())
                continue;
            const DirEntryRefCountPtr target = child->IsLink() ? child->GetLinkTarget() : child;
            // The catalog refuses what is kept out of it. Plain files are where their folder is.
            if (!target || ((child->IsLink() || child->IsFolder()) && target->IsExcluded()))
                continue;
            if (!child->IsFolder())
                listing.files.Add(target);
            else if (!child->IsLink() && child->GetName() != u"[Originals]" && child->GetName() != u"[Developed]")
                listing.folders.Add(child); // links to folders may lead in circles
        }
        return listing;
    }

    Listing ListAllBelow(const DirEntryRefCountPtr& folder)
    {
        Listing listing = List(folder);
        for (int i = 0; i < listing.folders.GetCount() && GoesOn(); ++i) {
            const Listing inside = List(listing.folders[i]);
            listing.files.AppendTable(inside.files);
            listing.folders.AppendTable(inside.folders);
        }
        return listing;
    }

    bool MakeItemOf(const DirEntryRefCountPtr& folder, int64_t parentId, CatalogBranches& siblings)
    {
        const Listing listing = m_job.folders == FolderChoice::ItemForAll ? ListAllBelow(folder) : List(folder);
        if (!GoesOn())
            return true;
        CatalogTreeItem item{m_job.item.kind, 0, MakeUniqueName(siblings, ToValidItemName(folder->GetDisplayName()))};
        if (!CreateCatalogItem(m_data, item, parentId))
            return false;
        siblings.push_back({item});
        if (!Change(item, listing.files))
            return false;
        CatalogBranches below;
        return m_job.folders != FolderChoice::ItemTree || std::ranges::all_of(listing.folders, [&](const auto& inside) {
            return MakeItemOf(inside, item.id, below);
        });
    }

    bool Change(const CatalogTreeItem& item, const CDirRefTable& files)
    {
        m_total += files.GetCount();
        for (int first = 0; first < files.GetCount() && GoesOn(); first += FilesAtOnce) {
            const CDirRefTable some(
                {files.begin() + first, files.begin() + std::min(first + FilesAtOnce, files.GetCount())});
            if (!(m_job.takes ? TakeCatalogItem(m_data, item, some) : GiveCatalogItem(m_data, item, some)))
                return false;
            m_done += some.GetCount();
        }
        return true;
    }

    const AssignmentJob& m_job;
    CDataManager& m_data;
    int m_done = 0, m_total = 0;
    bool m_goesOn = true;
};

} // namespace

CDirRefTable AssignmentJob::ResolveEntries()
{
    CDirRefTable resolved, excluded;
    for (const auto& entry : entries) {
        const bool exists = entry->Exists(false); // only after this does it know whether it is a link
        const auto target = !entry->IsLink() ? entry : exists ? entry->GetLinkTarget() : DirEntryRefCountPtr();
        if (target)
            (target->IsExcluded() ? excluded : resolved).Add(target);
    }
    entries = std::move(resolved);
    return excluded;
}

bool AssignmentJob::HasFolders() const
{
    return std::ranges::any_of(entries, [](const auto& entry) { return entry->IsFolder(); });
}

bool AssignmentJob::Run(CDataManager& data) const
{
    return Runner(*this, data).Run();
}
