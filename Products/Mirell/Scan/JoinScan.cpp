// Scanners: one picture, or many pages that become pictures or a document.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/CAcquireOptions.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ItemId.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Places/CFolderTree.h"
#include "Products/Mirell/Scan/Commands.h"
#include "Products/Mirell/Scan/Wizard/CAcquireWizard.h"
#include "Products/Mirell/Scan/Wizard/CScanDialog.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Switches.h"

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// Empty: the person knows why. `folder` must be there: its drive may be away.
std::vector<ScannerSource> FindScanners(QWidget* owner, const QString& folder = {})
{
    orv::Result<std::vector<ScannerSource>> found;
    bool hasFolder = true;
    const auto looked = CMirellMarqueeProgressDialog::Run(
        owner, {.title = Str(265120, "Scan"), .text = Str(25838, "Looking for connected devices…"), .work = [&](auto&) {
                    hasFolder = folder.isEmpty() || (orv::IsFolder(folder) && !orv::IsDiskAway(folder));
                    if (hasFolder)
                        found = CTwainConnection::EnumerateSources();
                    return true;
                }});
    if (looked != ORV_ProgressMarqueeResult::Succeeded)
        return {};
    if (!hasFolder) {
        MirellMessageBox(owner, Str(29820, "The folder for scanned pictures can't be found. Connect its drive,"));
        return {};
    }
    if (!found)
        MirellMessageBox(owner, Str(29822, "The scanner or camera reported a problem. Check that it is switched on"));
    else if (found->empty())
        MirellMessageBox(owner,
            Str(29838, "No scanner or camera was found. Check that it is switched on and connected."),
            MessageButtons::Ok, MessageIcon::Information);
    return found.value_or(std::vector<ScannerSource>());
}

void ShowScanned(IManageHost& host, const CDirRefTable& files)
{
    if (files.IsEmpty())
        return;
    if (const DirEntryRefCountPtr folder = files[0]->GetParent(); host.GetSingleFolder() != folder)
        host.OnFoldersSelected(CDirRefTable({folder})); // ends the selection
    host.GetFileListController()->SelectWhenListed(files);
}

// One at a time: a scanner has one glass.
void ScanPages(IManageHost& host)
{
    static bool s_isOpen = false;
    if (std::exchange(s_isOpen, true))
        return;
    if (auto scanners = FindScanners(host.GetFrameWnd()); !scanners.empty()) {
        CAcquireWizard wizard(host, std::move(scanners));
        const bool isDone = wizard.exec() == QDialog::Accepted;
        if (const QString& folder = wizard.GetDestinationFolder(); !folder.isEmpty()) { // new, or with a new one in it
            const DirEntryRefCountPtr entry = host.GetDataManager()->GetEntryForPath(folder);
            CFolderTree::RefreshEverywhere(CDirRefTable({entry->GetParent(), entry}));
        }
        if (isDone && wizard.ShowsAcquired())
            ShowScanned(host, wizard.GetAcquired());
    }
    s_isOpen = false;
}

class CScanFeature final : public IManageFeature {
public:
    explicit CScanFeature(IManageHost& host)
        : m_host(host)
    {
        On(Cmd::ImportFromDevice, [this] { ScanPages(m_host); });
        On(Cmd::ScanIntoFolder, [this] { ScanOnce(); });
    }

private:
    void ScanOnce()
    {
        const orv::ItemId chosen = m_host.GetOptions()->Get<orv::CBrowserOptions>()->scanningFolder;
        const QString folder = chosen.IsEmpty() ? orv::GetKnownFolder(orv::KnownFolder::Pictures) : chosen.Path();
        const auto scanners = FindScanners(m_host.GetFrameWnd(), folder);
        if (scanners.empty())
            return;
        const QString last = m_host.GetOptions()->Get<orv::CAcquireOptions>()->acquireTWAINSource;
        const auto usual = std::ranges::find(scanners, last, &ScannerSource::name);
        CScanDialog dialog(m_host.GetFrameWnd(), *m_host.GetDataManager(),
            usual == scanners.end() ? scanners.front() : *usual, folder);
        if (dialog.exec() != QDialog::Accepted)
            return;
        CDirRefTable files;
        for (const QString& path : dialog.GetScanned())
            files.Add(m_host.GetDataManager()->GetEntryForPath(path));
        ShowScanned(m_host, files);
    }

    IManageHost& m_host;
};

// A key on the scanner was pressed: "--StiDevice=genesys:libusb:001:005", as the desktop's watch over it calls us.
CModeFrameWnd* ScanFromKey(const CDirRefTable&, const QString&)
{
    IApplication& application = *Application();
    IManageHost* host = application.GetModeRegistry().FindManageWindowForCommand();
    if (!host)
        host = application.OpenManageWindow();
    if (!host)
        return nullptr;
    CModeFrameWnd* const frame = host->GetFrameWnd();
    frame->Port().Post([host] { ScanPages(*host); });
    return frame;
}

} // namespace

void JoinScan()
{
    AddManageFeature<CScanFeature>();
    AddSwitch("StiDevice", ScanFromKey);
}
