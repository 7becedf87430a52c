// Whole catalogs: exported and imported, checked, exchanged for another one.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Maintenance/Catalogs/SwitchCatalog.h"
#include "Products/Mirell/Maintenance/Commands.h"
#include "Products/Mirell/Maintenance/Folders/CDBFolderMaintenance.h"
#include "Products/Mirell/Maintenance/Wizard/CCheckWizard.h"
#include "Products/Mirell/Maintenance/Wizard/CExportWizard.h"
#include "Products/Mirell/Maintenance/Wizard/CImportWizard.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"

namespace {

class CMaintenanceFeature : public IManageFeature {
public:
    explicit CMaintenanceFeature(IManageHost& host)
        : m_host(host)
    {
        On(Cmd::NewCatalog, [&host] { MakeCatalog(host); });
        On(Cmd::OpenCatalog, [&host] { ChooseCatalog(host); });
        host.GetFrameWnd()->Actions().Provide(
            QStringLiteral("RecentCatalogs"), [&host](QMenu& menu) { FillRecentCatalogs(menu, host); });

        OnCatalog(Cmd::ExportCatalog, [this](QWidget* frame, CDatabaseAccess& database) {
            CExportWizard(frame, database, m_host.GetEntries(EntrySource::Selection)).exec();
            return false;
        });
        OnCatalog(Cmd::ImportCatalog, [](QWidget* frame, CDatabaseAccess& database) {
            CImportWizard wizard(frame, database);
            wizard.exec();
            return wizard.HasImported();
        });
        OnCatalog(Cmd::CheckCatalog, [this](QWidget* frame, CDatabaseAccess&) {
            CCheckWizard wizard(frame, *m_host.GetDataManager());
            wizard.exec();
            return wizard.HasRemoved();
        });
        OnCatalog(Cmd::CatalogFolders, [this](QWidget* frame, CDatabaseAccess&) {
            CDBFolderMaintenance dialog(frame, *m_host.GetDataManager());
            dialog.exec();
            return dialog.HasChanged();
        });
    }

private:
    // Work that has the catalog for itself. It answers whether the program has to start again.
    using Work = std::function<bool(QWidget* frame, CDatabaseAccess& database)>;
    void OnCatalog(int command, Work work)
    {
        On(
            command,
            [this, work = std::move(work)] {
                CDataManager& data = *m_host.GetDataManager();
                bool restarts = false;
                m_host.RunExclusive([&] { restarts = work(m_host.GetFrameWnd(), *data.GetDatabase()); });
                if (auto* const application = Application(); application && restarts)
                    application->Restart();
            },
            [this](CmdUI& ui) { ui.enabled = m_host.GetDataManager()->IsConnected(); });
    }

    IManageHost& m_host;
};

} // namespace

void JoinMaintenance()
{
    AddManageFeature<CMaintenanceFeature>();
}
