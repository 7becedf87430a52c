// Which catalog the program opens, and what it offers when that one can't be opened.
#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/CScannerOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/App/CMirellApp.h"
#include "Products/Mirell/Backup/CDBMaintenance.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CNoticeBar.h"
#include "Products/Mirell/Shell/IManageHost.h"

#include <QTimer>

using namespace std::chrono_literals;
using orv::Str;

void CMirellApp::OpenCatalog(bool mustBeThere)
{
    // A catalog is named by its description file and lies in the folder beside it.
    const QString catalog = orv::ReplaceFileExtension(m_globalOptions->dbFile, {});
    orv::CCrawlerOptions::SetCatalogName(catalog);
    m_pDataManager = std::make_unique<CDataManager>(DataManagerInit{catalog});
    m_catalogOpener = std::thread([this, mustBeThere] {
        const QString folder = m_pDataManager->GetCatalogPath();
        const bool isLost = mustBeThere && !orv::IsFolder(folder);
        if (!m_pDataManager->ConnectCatalog())
            m_port.Post([this] { OfferNewCatalog(); });
        else if (const QString losses = m_pDataManager->GetConnectError(); !losses.isEmpty())
            m_port.Post([this, losses] { MirellMessageBox(GetFrontFrame(), losses); });
        else if (isLost)
            m_port.Post([this, folder] {
                Say(Str(59016, "The catalog wasn't found, so an empty one").arg(orv::ToDisplayName(folder)));
            });
    });
}

bool CMirellApp::SwitchCatalogFromCommandLine(const QString& descriptor)
{
    if (m_pDataManager) {
        const QString open = GetDescriptorPath(m_pDataManager->GetCatalogPath());
        return descriptor == open || orv::IsSameFile(descriptor, open);
    }
    if (!orv::FileExists(descriptor) && !orv::IsFolder(orv::ReplaceFileExtension(descriptor, {}))) { // mistyped?
        StartTheme(m_options.load()->Get<orv::CGenericOptions>()->theme);
        if (MirellMessageBox(nullptr, Str(215041, "There is no catalog “%1”.").arg(orv::ToDisplayName(descriptor)),
                MessageButtons::OkCancel, MessageIcon::Question,
                {.action = Str(215042, "Begin"),
                    .defaultAnswer = MessageAnswer::Cancel,
                    .cancel = Str(215043, "Use the usual one")})
            != MessageAnswer::Ok)
            return true;
        // Opening it tells when it can't be made.
        static_cast<void>(orv::CreateFolders(orv::ReplaceFileExtension(descriptor, {})));
    }
    m_globalOptions->SetDBFile(descriptor, orv::CGlobalOptions::Store::Now);
    return true;
}

void CMirellApp::OfferNewCatalog()
{
    m_owesCatalogNotice = true;
    ShowCatalogNotice();
}

// It follows from mode to mode until it is answered or closed, or the catalog opens after all: another program may have
// had it for itself.
void CMirellApp::ShowCatalogNotice()
{
    if (!m_owesCatalogNotice && !m_catalogNotice) // also while a start hands over its command line: it has no catalog
        return;
    if (m_pDataManager->IsConnected())
        return OnCatalogOpen();
    const QString reason = m_pDataManager->GetConnectError();
    const bool isOutdated
        = m_catalogNotice && (!m_catalogNotice->window()->isVisible() || reason != m_catalogNoticeReason);
    CModeFrameWnd* const frame = m_owesCatalogNotice || isOutdated ? GetFrontFrame() : nullptr;
    if (!frame)
        return;
    m_owesCatalogNotice = false;
    m_catalogNoticeReason = reason;
    delete m_catalogNotice;
    if (reason == Str(215046, "Another program is using the catalog, so nothing is")) { // it is in order
        m_catalogNotice = new CNoticeBar(frame, reason);
    } else {
        auto* const notice = new CNoticeBar(
            frame, reason, Str(59011, "Begin a new catalog…"), [this, frame] { BeginNewCatalog(frame); });
        notice->AddAction(Str(280093, "Restore a backup…"), [this, frame] {
            auto* const shown = dynamic_cast<IManageHost*>(frame);
            if (IManageHost* const host = shown ? shown : OpenManageWindow())
                CDBMaintenance::RunRestore(*host);
        });
        m_catalogNotice = notice;
    }
    auto* const again = new QTimer(m_catalogNotice);
    connect(again, &QTimer::timeout, this, [this] {
        ThenOpenCatalog([this] {
            m_pDataManager->ConnectCatalog(); // which seldom looks for a disk that is away
            m_port.Post([this] { ShowCatalogNotice(); });
        });
    });
    again->start(5s);
}

// When an attempt that still goes on has ended.
void CMirellApp::ThenOpenCatalog(std::function<void()> open)
{
    m_catalogOpener = std::thread([last = std::move(m_catalogOpener), open = std::move(open)]() mutable {
        last.join();
        open();
    });
}

// The windows have been without it.
void CMirellApp::OnCatalogOpen()
{
    m_owesCatalogNotice = false;
    if (m_catalogNotice)
        m_catalogNotice->deleteLater();
    m_catalogNotice.clear();
    m_modes.ForEachBrowser([](IBrowser& browser) {
        browser.NotifyCategoriesRefresh();
        browser.NotifyCollectionsRefresh();
        browser.Refresh();
    });
    if (const QString losses = m_pDataManager->GetConnectError(); !losses.isEmpty()) // whoever had it may have crashed
        m_port.Post([this, losses] { MirellMessageBox(GetFrontFrame(), losses); });
}

// The old one isn't touched: what is wrong may be the disk or a permission, and a later version may read it.
void CMirellApp::BeginNewCatalog(CModeFrameWnd* frame)
{
    const QString old = GetDescriptorPath(m_pDataManager->GetCatalogPath());
    if (MirellMessageBox(frame, Str(59012, "Begin a new, empty catalog?").arg(old), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(59013, "Begin")})
            != MessageAnswer::Ok
        || m_pDataManager->IsConnected()) // meanwhile
        return;
    m_catalogNotice->deleteLater();
    m_catalogNotice.clear();
    m_globalOptions->SetDBFile(old, orv::CGlobalOptions::Store::Later); // stays in the history
    ThenOpenCatalog([this] {
        if (m_pDataManager->ConnectCatalog()) // the old one, after all
            m_port.Post([this] { OnCatalogOpen(); });
        else
            m_port.Post([this, isOpen = m_pDataManager->CreateDefaultCatalog()] { OnNewCatalog(isOpen); });
    });
}

void CMirellApp::OnNewCatalog(bool isOpen)
{
    const QString path = m_pDataManager->GetCatalogPath();
    if (!isOpen) {
        MirellMessageBox(GetFrontFrame(), Str(59014, "The new catalog can't be made in “%1”.").arg(path));
        OfferNewCatalog();
        return;
    }
    orv::CCrawlerOptions::SetCatalogName(path);
    OnCatalogOpen();
    Say(Str(59015, "The new catalog is open."));
}
