#include "Products/Mirell/Backup/CDBMaintenance.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"
#include "Products/Mirell/Backup/Wizard/CBackupWizard.h"
#include "Products/Mirell/Backup/Wizard/CRestoreWizard.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Shell/RunExclusive.h"

void CDBMaintenance::RunBackup(CModeFrameWnd& frame)
{
    CDataManager& data = frame.GetGroup()->GetDataManager();
    if (!data.IsConnected())
        return; // it is just being opened, or can't be
    RunExclusive(frame, [&] { WizardPtr<CBackupWizard>(new CBackupWizard(&frame, data))->exec(); });
}

void CDBMaintenance::RunRestore(IManageHost& host)
{
    CDataManager& data = *host.GetDataManager();
    bool isRestored = false;
    host.RunExclusive([&] {
        const WizardPtr<CRestoreWizard> wizard(new CRestoreWizard(
            host.GetFrameWnd(), data.IsConnected() ? data.GetDatabase() : nullptr, data.GetCatalogPath()));
        wizard->exec();
        isRestored = wizard->IsRestored();
    });
    if (auto* const application = Application(); application && isRestored)
        application->Restart();
}
