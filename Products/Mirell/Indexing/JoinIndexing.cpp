// Which folders the indexer catalogs while nobody is at the desk: a page of the options, and a dialog for the first
// start.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CScannerOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Indexing/CCrawlerAddFolderDialog.h"
#include "Products/Mirell/Indexing/CFolderRows.h"
#include "Products/Mirell/Indexing/Commands.h"
#include "Products/Mirell/Indexing/Wizard/CScanWizard.h"
#include "Products/Mirell/Indexing/Wizard/ImportedPictures.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Shell/IManageFeature.h"

using namespace orv;

namespace {

using Folders = std::vector<ScannerFolder>;
using Page = COptionsDlgTemplate;

void Store(CCrawlerOptions& options, const Folders& folders)
{
    options.folders = folders;
    options.setDefaultScanFolder = false; // an empty list is now what the person wants
}

void FillIndexer(Page& page)
{
    const auto isOn = page.BindMember(&CCrawlerOptions::enabled, true);
    const auto folders
        = page.Bind(Page::Storage<Folders>{[](COptions& from) { return from.Get<CCrawlerOptions>()->GetFolders(); },
            [](COptions& to, const Folders& chosen) { Store(*to.Get<CCrawlerOptions>().Lock(), chosen); },
            Folders{{.folder = ItemId::FromPath(GetKnownFolder(KnownFolder::Pictures))}}});

    page.AddCheck(Str(297007, "Catalog pictures while I am away and MirellDesk is closed"), isOn);
    page.EnabledBy(page.AddNumber(Str(297008, "Begin after"), page.BindMember(&CCrawlerOptions::idleTimeMinutes, 5), 1,
                       120, Str(297009, "minutes")),
        isOn);
    page.EnabledBy(page.AddCheck(Str(297010, "Only pictures, no videos or other files"),
                       page.BindMember(&CCrawlerOptions::scanImagesOnly, true)),
        isOn);

    page.AddHeading(Str(297004, "Indexed folders"));
    auto* const rows = new CFolderRows([&page] {
        return page.Browser()
            ? AskForFolders(page.window(), *page.Browser()->GetDataManager(), *page.Browser()->GetOptions())
            : Folders();
    });
    page.Show([=] { rows->Show(folders.get()); });
    QObject::connect(rows, &CFolderRows::Changed, &page, [=, &page] { page.Change(folders, rows->GetFolders()); });
    page.AddRow({}, rows);
    page.EnabledBy(rows, isOn);
    page.AddLiveNote([catalog = GetCurrentCatalogPath()] {
        return Str(297011, "These settings belong to the catalog “%1”.").arg(ToDisplayName(catalog));
    });
}

// The catalog takes no folders of cameras, private ones or those that people keep out.
CDirRefTable FindCatalogable(const CDirRefTable& entries)
{
    return entries.Filter([](const IDirEntry& entry) {
        return entry.IsFolder() && !entry.IsExcluded() && entry.GetFolderKind() == FolderKind::FileSystem;
    });
}

class CIndexingFeature final : public IManageFeature {
public:
    explicit CIndexingFeature(IManageHost& host)
        : m_host(host)
    {
        On(
            Cmd::CatalogFolder, [&host] { RunScanWizard(*host.GetFrameWnd(), *host.GetDataManager()); },
            [&host](CmdUI& ui) { ui.enabled = host.GetDataManager()->IsConnected(); });
        On(
            Cmd::CatalogTheseFolders,
            [&host] {
                if (const CDirRefTable folders = FindCatalogable(host.GetEntries(EntrySource::Selection));
                    !folders.IsEmpty())
                    RunScanWizard(*host.GetFrameWnd(), *host.GetDataManager(), folders);
            },
            [&host](CmdUI& ui) {
                const CSelectionProperties selection = host.GetSelectionProperties();
                ui.enabled = host.GetDataManager()->IsConnected() && selection.hasFolders
                    && selection.hasFileSystemItems && !selection.allExcluded;
            });
        On(Cmd::ChooseIndexedFolders, [&host] {
            const Folders added = AskForFolders(host.GetFrameWnd(), *host.GetDataManager(), *host.GetOptions());
            if (added.empty())
                return;
            COptions changes(host.GetOptions()->GetKeyPath());
            {
                const auto options = changes.Get<CCrawlerOptions>().Lock();
                Store(*options, AddFolders(options->GetFolders(), added));
            }
            changes.HandChangesToAll();
            BroadcastOptionsChange({.mask = OptionsChanged::Companions, .isAnything = true});
        });
    }
    void OnStarted() override { GoOnReadingImportedPictures(m_host, this); }

private:
    IManageHost& m_host;
};

} // namespace

void JoinIndexing()
{
    AddOptionsPage(OptionsPage::Indexer, FillIndexer);
    AddManageFeature<CIndexingFeature>();
}
