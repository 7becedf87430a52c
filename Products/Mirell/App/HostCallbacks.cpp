#include "Products/Mirell/App/HostCallbacks.h"

#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Browse/HostSettings.h"
#include "Common/Catalog/Folders/NameSortKey.h"
#include "Common/Catalog/Records/CatalogChange.h"
#include "Common/PImage/CPictureMimeData.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/DescriptionFiles/DiscDescriptions.h"
#include "Products/Mirell/Places/CFavoritesTree.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageHost.h"

#include <QStandardPaths>

using namespace Qt::StringLiterals;

void InstallHostCallbacks(IApplication& application)
{
    ModeRegistry& modes = application.GetModeRegistry();
    const orv::UiPort& ui = application.Port();
    // Windows live on one thread, news come from many.
    const auto tell = [&modes, ui](auto operation) {
        return [&modes, ui, operation](const CDirRefTable& entries) {
            ui.Post([&modes, operation, entries] {
                ForEachNewsListener([&](IBrowserNews& listener) { (listener.*operation)(entries); });
                modes.ForEachBrowser([&](IBrowser& browser) { (browser.*operation)(entries); });
            });
        };
    };

    // Pictures that wait to be developed hear first, and on the thread that did it.
    const auto alsoTellTasks = [](auto operation, auto tellWindows) {
        return [=](const CDirRefTable& entries) {
            if (auto* const engine = CBackgroundEngine::Instance())
                (engine->*operation)(entries);
            tellWindows(entries);
        };
    };
    BrowseHostCallbacks host;
    host.OnDirEntriesAdded = tell(&IBrowser::OnDirEntriesAdded);
    host.OnDirEntriesDeleted
        = alsoTellTasks(&CBackgroundEngine::CancelTasksOfEntries, tell(&IBrowser::OnDirEntriesDeleted));
    host.OnDirEntriesChanged
        = alsoTellTasks(&CBackgroundEngine::RestartRIPTaskForEntries, tell(&IBrowser::OnDirEntriesChanged));
    host.HoldBackgroundTasks = [] { return std::make_shared<CBackgroundEngine::CHold>(); };
    host.OnPictureCopied = [](const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& copy) {
        if (auto* const engine = CBackgroundEngine::Instance())
            engine->DuplicateRIPTask(source, copy);
        TakeDescriptionFromDisc(*source, copy);
    };
    host.OnDirEntryRenamed = [&modes, ui](const DirEntryRefCountPtr& entry, const QString& oldPath) {
        if (auto* const engine = CBackgroundEngine::Instance())
            engine->RefreshDescription(entry);
        // Folders are followed when all that is in them has its new place. What is private is no favourite.
        if (!entry->IsFolder() && entry->GetCapabilities().isFileSystem)
            if (const auto followed = CFavoritesTree::FollowFile(oldPath, entry->GetPath()); !followed)
                qWarning("a favourite picture stays behind: %s", followed.error().message.c_str());
        ui.Post([&modes, entry] {
            ForEachNewsListener([&](IBrowserNews& listener) { listener.OnDirEntryRenamed(entry); });
            modes.ForEachBrowser([&](IBrowser& browser) { browser.OnDirEntryRenamed(entry); });
        });
    };

    host.OnCatalogChanged = [&modes, ui](uint32_t changes) {
        ui.Post([&modes, changes] {
            modes.ForEachBrowser([changes](IBrowser& browser) {
                const DatabaseAssetUpdatedUT news(changes);
                browser.Notify(&news);
                if (changes & (CatalogChange::Categories | CatalogChange::Keywords))
                    browser.NotifyCategoriesRefresh();
                if (changes & (CatalogChange::Collections | CatalogChange::CollectionRules))
                    browser.NotifyCollectionsRefresh();
            });
        });
    };

    const auto tellManage = [&modes, ui](void (IManageHost::*operation)()) {
        return [&modes, ui, operation] {
            ui.Post([&modes, operation] {
                modes.ForEachBrowser([operation](IBrowser& browser) {
                    if (auto* manage = dynamic_cast<IManageHost*>(&browser))
                        (manage->*operation)();
                });
            });
        };
    };
    host.CancelAllBrowses = tellManage(&IManageHost::CancelBrowseForNow);
    host.RunPendingRescans = tellManage(&IManageHost::RunPendingRescan);
    host.SetCatalogPath = [&application](const QString& path) {
        application.GetGlobalOptions()->SetDBFile(GetDescriptorPath(path), orv::CGlobalOptions::Store::Now);
    };

    // Nobody looks for pictures that were thrown away, or that programs keep for themselves.
    host.SetDefaultExcludedFolders = [](CDataManager& dataManager) {
        const QString cache = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
        for (const QString& folder : {orv::LocalDataPath(u"Trash"_s), cache})
            if (!orv::CreateFolders(folder) || !dataManager.GetEntryForPath(folder)->SetExclusionState(true))
                qWarning("the catalog takes pictures from %s, too", qPrintable(folder));
    };
    host.GetDefaultCatalogFolder = [] { return orv::LocalDataPath(u"Orv Systems/Catalogs/250Hemlar"_s); };

    AddSettings(host, [&application] { return application.GetOptions(); });
    host.GetWrittenDateFormat = [&application] {
        return PlaceholderStyle(*application.GetOptions()->Get<orv::CBrowserOptions>().Lock()).dates;
    };
    host.AskToSaveWithoutOriginal = [ui](bool hasFolder) {
        bool agrees = false;
        ui.Ask([&] {
            const QString text
                = orv::Str(hasFolder ? orv::TextId(21491, "The original picture can't be copied.")
                                     : orv::TextId(21483, "The folder for the originals can't be created."))
                + u'\n' + orv::Str(21484, "If you continue, the original picture isn't");
            agrees
                = MirellMessageBox(QApplication::activeWindow(), text, MessageButtons::OkCancel, MessageIcon::Warning,
                      {.action = orv::Str(120158, "Continue"),
                          .title = orv::Str(21482, "Keep originals"),
                          .defaultAnswer = MessageAnswer::Cancel})
                == MessageAnswer::Ok;
        });
        return agrees;
    };
    InstallBrowseHostCallbacks(std::move(host));
    orv::CPictureMimeData::s_onFailure = [ui] {
        static bool s_isShown = false;
        if (!std::exchange(s_isShown, true)) // programs ask for one format after the other
            ui.Post([] {
                MirellMessageBox(QApplication::activeWindow(),
                    orv::Str(138009, "Another program can't get the picture that you copied."));
                s_isShown = false;
            });
    };
    CompareNumbersInNames(application.GetOptions()->Get<orv::CFileListOptions>()->useSmartCompare);
}
