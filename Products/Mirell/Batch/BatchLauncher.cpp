#include "Products/Mirell/Batch/BatchLauncher.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchPresets.h"
#include "Products/Mirell/Batch/BatchTools.h"
#include "Products/Mirell/Batch/CPresetKeys.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/Unfinished/CUnfinishedChanges.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QScopeGuard>

namespace {

const QString s_presetMenu = QStringLiteral("BatchPresets");

std::vector<BatchTool> s_tools;

bool HasLayers(const IDirEntry& entry)
{
    return orv::PlugInManager::GetInstance().GetFormatIdForPath(entry.GetName()) == orv::FormatId("ORVC");
}

// On a worker: links and page counts ask the disk.
CDirRefTable Gather(const CDirRefTable& chosen, BatchTakes takes, CDirRefTable& leftOut, const MP_Callbacks& progress)
{
    const bool renames = takes == BatchTakes::Files || takes == BatchTakes::Items; // a link has a name of its own
    CDirRefTable taken;
    for (const DirEntryRefCountPtr& listed : chosen) {
        if (progress.IsCancelled())
            return {};
        const DirEntryRefCountPtr entry = listed->IsLink() && !renames ? listed->GetLinkTarget() : listed;
        if (entry && Takes(takes, *entry))
            taken.Add(entry);
        else if (entry && IsStillPicture(*entry))
            leftOut.Add(entry);
    }
    return taken;
}

QString DescribeRefusal(const IDirEntry& entry)
{
    return orv::Str(301034, "“%1” can't be treated so. It may be read-only, or have several pages or layers.")
        .arg(entry.GetDisplayName());
}

void ExplainRefusal(QWidget& owner, const CDirRefTable& leftOut)
{
    MirellMessageBox(&owner,
        leftOut.GetCount() == 1
            ? DescribeRefusal(*leftOut[0])
            : orv::Str(301035,
                "None of these pictures can be treated so. They may be read-only, or have several pages or layers."));
}

CPresetKeys::Presets GetKeyPresets(
    IBrowser& browser, orv::PresetFrame kind, const std::function<CDirRefTable(BatchTakes takes)>& entries)
{
    return {orv::Str(264083, "Batch presets"), GetBatchPresets,
        [=, &browser](QMenu& menu) { FillBatchPresetMenu(menu, browser, kind, {}, entries); }};
}

class CBatchToolsInManage final : public IManageFeature {
public:
    explicit CBatchToolsInManage(IManageHost& host)
        : m_keys(host, orv::PresetFrame::Manage,
            GetKeyPresets(host, orv::PresetFrame::Manage,
                [&host](BatchTakes takes) { return host.GetEntries(SourceFor(takes)); }))
    {
        m_keys.SetActive(true);
        for (const BatchTool& tool : s_tools)
            if (tool.manage)
                On(
                    tool.manage,
                    [&host, tool] { RunBatchTool(host, host.GetEntries(SourceFor(tool.takes)), tool.takes, tool.run); },
                    [&host, takes = tool.takes](
                        CmdUI& ui) { ui.enabled = IsOffered(takes, host.GetSelectionProperties(SourceFor(takes))); });
        host.GetFrameWnd()->Actions().Provide(s_presetMenu, [&host](QMenu& menu) {
            FillBatchPresetMenu(menu, host, orv::PresetFrame::Manage,
                host.GetSelectionProperties(EntrySource::Selection),
                [&host](BatchTakes takes) { return host.GetEntries(SourceFor(takes)); });
        });
    }

    void OfferKeys(CORVKeyboardCustomize& page) override { m_keys.OfferIn(page); }

private:
    static EntrySource SourceFor(BatchTakes takes)
    {
        const bool takesFolders = takes == BatchTakes::Items || takes == BatchTakes::Describable;
        return takesFolders ? EntrySource::Selection : EntrySource::ItemSelection;
    }

    CPresetKeys m_keys;
};

class CBatchToolsInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CBatchToolsInView(IViewerHost& host)
        : CViewerFeature(host)
        , m_keys(host, orv::PresetFrame::View,
              GetKeyPresets(host, orv::PresetFrame::View, [this](BatchTakes) { return Current(); }))
    {
        for (const BatchTool& tool : s_tools)
            if (tool.view)
                On(
                    tool.view, [this, tool] { RunBatchTool(m_host, Current(), tool.takes, tool.run); },
                    [this, takes = tool.takes](
                        CmdUI& ui) { ui.enabled = IsOffered(takes, CSelectionProperties(Current())); });
        Frame().Actions().Provide(s_presetMenu, [this](QMenu& menu) {
            FillBatchPresetMenu(menu, m_host, orv::PresetFrame::View, CSelectionProperties(Current()),
                [this](BatchTakes) { return Current(); });
        });
    }

    void OnActive(bool isActive) override { m_keys.SetActive(isActive); }
    void OfferKeys(CORVKeyboardCustomize& page) override { m_keys.OfferIn(page); }

private:
    [[nodiscard]] CDirRefTable Current() const
    {
        const DirEntryRefCountPtr current = Listing().GetCurrentFile();
        return current ? CDirRefTable({current}) : CDirRefTable();
    }

    CPresetKeys m_keys;
};

} // namespace

bool Takes(BatchTakes takes, const IDirEntry& entry)
{
    switch (takes) {
    case BatchTakes::Images:
        return IsStillPicture(entry);
    case BatchTakes::Encodable:
        return IsStillPicture(entry) && entry.CanSave() && !HasLayers(entry);
    case BatchTakes::Files:
        return entry.IsFile() && entry.GetCapabilities().canRename;
    case BatchTakes::Items:
        return entry.GetCapabilities().canRename;
    case BatchTakes::Describable:
        return entry.IsFolder() || entry.IsImage() || entry.IsMedia();
    case BatchTakes::Processable:
        return IsStillPicture(entry) && !HasLayers(entry);
    case BatchTakes::Developable:
        return IsStillPicture(entry) && !HasLayers(entry) && !(entry.IsReadOnly() && entry.CanSave())
            && entry.GetPageCount(LoadMode::CatalogOrFile).value_or(1) == 1;
    }
    return false;
}

void AddBatchTool(BatchTool tool)
{
    s_tools.push_back(std::move(tool));
}

bool IsOffered(BatchTakes takes, const CSelectionProperties& selection)
{
    switch (takes) {
    case BatchTakes::Images:
    case BatchTakes::Processable:
    case BatchTakes::Developable:
        return selection.hasPictures && selection.can.isFileSystem;
    case BatchTakes::Encodable:
        return selection.hasEncodable && selection.can.isFileSystem;
    case BatchTakes::Files:
        return selection.hasRenamable && selection.hasFiles;
    case BatchTakes::Items:
        return selection.hasRenamable;
    case BatchTakes::Describable:
        return selection.count > 0 && (selection.hasImages || selection.hasMedia || !selection.allExcluded);
    }
    return false;
}

void RunBatchTool(IBrowser& browser, const CDirRefTable& chosen, BatchTakes takes, const BatchToolRun& run)
{
    const uint64_t choice = IFileList::GetChoiceIn(&browser);
    CDirRefTable pictures, leftOut;
    const auto gather = [&](MP_Callbacks& progress) {
        pictures = Gather(chosen, takes, leftOut, progress);
        return true;
    };
    const auto gathered = CMirellMarqueeProgressDialog::Run(
        browser.GetFrameWnd(), {.title = orv::Str(133001, "Looking at the files"), .work = gather});
    if (gathered != ORV_ProgressMarqueeResult::Succeeded)
        return;
    if (pictures.IsEmpty())
        return leftOut.IsEmpty() ? void() : ExplainRefusal(*browser.GetFrameWnd(), leftOut);

    FileChanges changes;
    if (auto* const manage = dynamic_cast<IManageHost*>(&browser)) {
        manage->CancelBrowseForNow();
        run({browser, pictures, false, changes, leftOut});
        manage->BroadcastFileChanges(changes, choice);
        manage->RunPendingRescan();
    } else if (auto* const viewer = dynamic_cast<IViewerHost*>(&browser)) {
        {
            const auto staying = viewer->Listing().Stay(); // the picture that it is about
            run({browser, pictures, true, changes, leftOut});
        }
        BroadcastFileChanges(changes);
        viewer->Listing().OnFilesChanged(changes.changed);
        viewer->OnDirEntriesChanged(changes.changed);
    }
}

void NameLeftOut(const CDirRefTable& leftOut, BatchReport& report)
{
    for (const DirEntryRefCountPtr& picture : leftOut)
        report.log.push_back({BatchLogLine::Result::Skipped, picture->GetPath(), {},
            HasLayers(*picture) ? DescribeRefusal(*picture)
                                : orv::Str(120013, "Pictures of this format can't be saved")});
}

void JoinBatch()
{
    AddManageFeature<CBatchToolsInManage>();
    AddViewerFeature<CBatchToolsInView>();
    JoinConvert();
    JoinResize();
    AddService<CUnfinishedChanges>();
}
