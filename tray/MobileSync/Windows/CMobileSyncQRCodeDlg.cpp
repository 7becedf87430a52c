#include "tray/MobileSync/Windows/CMobileSyncQRCodeDlg.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/PhonePairing/CPairingPanel.h"

#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;

CMobileSyncQRCodeDlg::CMobileSyncQRCodeDlg(QWidget* owner)
    : CMirellDialog(owner, Str(291020, "Mobile Sync details"), 620)
{
    setAttribute(Qt::WA_DeleteOnClose);
    Body()->addWidget(Note(Str(291021, "Scan this code with the Mobile Sync app: open")));
    Body()->addWidget(new CPairingPanel);
    QPushButton* const ok = PushButton(Str(291022, "OK"), ButtonKind::Default);
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);
    SetButtons({nullptr, ok});
}
