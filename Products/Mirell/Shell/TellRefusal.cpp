#include "Products/Mirell/Shell/TellRefusal.h"

#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <QPointer>
#include <QWidget>

void TellRefusal(QWidget& owner, const QString& message, const QString& work)
{
    const QPointer window(&owner);
    MirellMessageBox(&owner, message);
    // The end may have come before the message or with it.
    if (!window || AreDialogsDismissed() || (Application() && Application()->GetModeRegistry().GetGroups().empty()))
        NoteCutOffWork({work});
}
