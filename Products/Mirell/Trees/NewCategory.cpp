#include "Products/Mirell/Trees/NewCategory.h"

#include "Common/DesktopParts/KeysAhead.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CCategoryCreateDlg.h"

using namespace Qt::StringLiterals;

void GiveNewCategory(IBrowser& browser, const CDirRefTable& entries)
{
    CModeFrameWnd& frame = *browser.GetFrameWnd();
    CDataManager* const data = browser.GetDataManager();
    orv::HoldKeysForDialog();
    frame.Workers().Start(u"Read categories"_s, [=, &browser, &frame, port = frame.Port()](auto&) {
        port.Post([=, &browser, &frame, branches = ReadBranches(*data, CatalogKind::Category)] {
            CCategoryCreateDlg dialog(&frame, CatalogKind::Category, branches, {});
            if (dialog.exec() != QDialog::Accepted)
                return;
            frame.Workers().Start(u"Make a category"_s,
                [=, &browser, &frame, item = dialog.GetItem(), parent = dialog.GetParentId(), port = frame.Port()](
                    auto&) mutable {
                    const bool isMade = CreateCatalogItem(*data, item, parent);
                    port.Post([=, &browser, &frame] {
                        if (!isMade) {
                            MirellMessageBox(&frame, orv::Str(124005, "The catalog didn't take the change."));
                            return;
                        }
                        Application()->GetModeRegistry().ForEachBrowser(
                            [](IBrowser& each) { each.NotifyCategoriesRefresh(); });
                        ChangeAssignment(browser, item, entries, Assignment::Give);
                    });
                });
        });
    });
}
