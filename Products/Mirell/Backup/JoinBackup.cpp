// Backups: the commands of the Manage window, and the reminder.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Backup/CDBMaintenance.h"
#include "Products/Mirell/Backup/Commands.h"
#include "Products/Mirell/Backup/Reminder.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CNoticeBar.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Services.h"

#include <QPointer>

using orv::Str;

namespace {

struct CBackupFeature : IManageFeature {
    explicit CBackupFeature(IManageHost& host)
    {
        On(
            Cmd::BackUpCatalog, [&host] { CDBMaintenance::RunBackup(*host.GetFrameWnd()); },
            [&host](CmdUI& ui) { ui.enabled = host.GetDataManager()->IsConnected(); });
        On(Cmd::RestoreCatalog, [&host] { CDBMaintenance::RunRestore(host); });
    }
};

// Looks once in each run, and never bars the way to the pictures.
class CBackupReminder {
public:
    explicit CBackupReminder(IApplication& application)
    {
        const auto options = application.GetOptions()->Get<orv::CDisplayOptions>();
        CModeFrameWnd *manage = nullptr, *other = nullptr; // some people always start with a picture
        application.GetModeRegistry().ForEachBrowser([&](IBrowser& browser) {
            CModeFrameWnd*& found = dynamic_cast<IManageHost*>(&browser) ? manage : other;
            if (!found)
                found = browser.GetFrameWnd();
        });
        CModeFrameWnd* const frame = manage ? manage : other;
        if (!frame || !options->showBackupReminder || !IsBackupDue(options->backupTimeInterval))
            return;
        if (manage)
            RestartReminder();
        const auto close = [this] {
            if (!m_notice)
                return;
            m_notice->hide(); // the wizard opens before it goes
            m_notice->deleteLater();
        };
        auto* const notice = new CNoticeBar(frame,
            Str(280090, "It's time to back up your catalog.").arg(GetIntervalName(options->backupTimeInterval)),
            Str(280091, "Back up…"), [frame, close] {
                close();
                CDBMaintenance::RunBackup(*frame);
            });
        m_notice = notice;
        if (!manage) // who looks at a picture for a moment, or on the whole screen, may miss it: only an answer counts
            QObject::connect(notice, &QObject::destroyed, frame, [frame] {
                if (frame->isVisible())
                    RestartReminder();
            });
        notice->AddAction(Str(280092, "Don't remind me"), [options, close] {
            options->showBackupReminder = false;
            options->Save();
            close();
        });
    }

private:
    QPointer<QWidget> m_notice;
};

} // namespace

void JoinBackup()
{
    AddManageFeature<CBackupFeature>();
    AddService<CBackupReminder>();
}
