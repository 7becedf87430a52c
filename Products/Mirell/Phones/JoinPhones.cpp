// Pictures that phones send over the network: how to connect one, where its pictures go, and into the catalog with
// them.
#include "Common/Settings/MobileSyncFolder.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Phones/CMobileSyncIntroDlg.h"
#include "Products/Mirell/Phones/CMobileSyncManager.h"
#include "Products/Mirell/Phones/Commands.h"
#include "Products/Mirell/Places/CFolderTree.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Shell/Switches.h"

using orv::CMirellSyncOptions;
using orv::Str;

namespace {

class CPhonesFeature final : public IManageFeature {
public:
    explicit CPhonesFeature(IManageHost& host)
    {
        const auto isAllowed = [](CmdUI& ui) { ui.isShown = orv::IsReceivingAllowed(); };
        On(
            Cmd::ConnectMobileSync, [&host] { CMobileSyncIntroDlg(host.GetFrameWnd()).exec(); }, isAllowed);
        On(
            Cmd::MobileSyncOptions, [&host] { ShowOptions(host, OptionsPage::MobileSync); }, isAllowed);
    }
};

void FillMobileSync(COptionsDlgTemplate& page)
{
    const QString usualName = Str(41702, "MirellDesk");
    const auto name = page.Bind(
        COptionsDlgTemplate::Storage<QString>{[=](orv::COptions& from) {
                                                  const QString stored = from.Get<CMirellSyncOptions>()->serverName;
                                                  return stored.isEmpty() ? usualName : stored;
                                              },
            [=](orv::COptions& to, const QString& typed) {
                const QString chosen = typed.trimmed(); // not before: a space is typed in the middle, too
                to.Get<CMirellSyncOptions>().Lock()->serverName = chosen == usualName ? QString() : chosen;
            },
            usualName},
        OptionsChange::KeyOf(&CMirellSyncOptions::serverName));
    constexpr int longest = 62;
    QWidget* const field = page.AddText(Str(291060, "Name on phones"), name);
    page.Require(field, [=] {
        return name.get().trimmed().toUcs4().size() > longest ? Str(29827, "The name is too long. Enter at most 62")
                                                              : QString();
    });
    page.AddFolder(Str(291061, "Received pictures"),
        AsPath(page.Bind(&CMirellSyncOptions::rootFolder), orv::GetDefaultMobileSyncFolder()),
        Str(291062, "Choose the folder for pictures from phones"));
    page.AddCheck(Str(291063, "Show this folder in the folder tree"), page.Bind(&CMirellSyncOptions::showOnFolderTree));
    page.AfterSaving([](OptionsChange&) { CFolderTree::RefreshEverywhere({}); });
}

// "--mobilesync FOLDER": the companion shows what has come. Some put "/s" before the folder.
CModeFrameWnd* ShowReceived(const CDirRefTable& entries, const QString& /*value*/)
{
    return Application()->OpenManageWindow(entries.GetAt(entries.GetCount() - 1))->GetFrameWnd();
}

} // namespace

void JoinPhones()
{
    AddManageFeature<CPhonesFeature>();
    AddService<CMobileSyncManager>();
    AddOptionsPage(OptionsPage::MobileSync, FillMobileSync, orv::IsReceivingAllowed);
    AddSwitch("mobilesync", ShowReceived);
}
