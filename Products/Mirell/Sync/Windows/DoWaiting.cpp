#include "Products/Mirell/Sync/Windows/DoWaiting.h"

#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

bool DoWaiting(QWidget* owner, const std::function<SyncChange()>& work)
{
    SyncChange change;
    const auto done = CMirellMarqueeProgressDialog::Run(owner,
        {.title = orv::Str(878, "Synchronise folders"),
            .work =
                [&](MP_Callbacks&) {
                    change = work();
                    return bool(change);
                },
            .canCancel = false});
    if (!change)
        MirellMessageBox(owner, change.failure);
    return done == ORV_ProgressMarqueeResult::Succeeded;
}
