#include "Common/UIControls/Targeting/CPixelTargetingPopupDlg.h"

#include "Common/PImage/Targeting/CPixelTargetingMask.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPushButton>
#include <QVBoxLayout>

using namespace orv;

CPixelTargetingPopupDlg::CPixelTargetingPopupDlg(
    QWidget* owner, const QString& title, const QString& action, const CDIBPtr& image)
    : CMirellDialog(owner, title, 400)
    , m_image(image)
    , m_controls(new CPixelTargetingControls(title))
{
    Body()->addWidget(m_controls);
    m_controls->SetImage(image);
    QPushButton *reset = PushButton(Str(27035, "Reset")), *cancel = PushButton(Str(17421, "Cancel")),
                *accept = PushButton(action, ButtonKind::Default);
    connect(reset, &QPushButton::clicked, this, [this] { m_controls->ApplySettings({}); });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(accept, &QPushButton::clicked, this, &QDialog::accept);
    SetButtons({reset, nullptr, cancel, accept});
}

CDIBPtr CPixelTargetingPopupDlg::GetResult()
{
    const CPixelTargetingMask targeting(m_controls->GetSettings());
    CDIBPtr mask;
    const auto result = CMirellMarqueeProgressDialog::Run(parentWidget(),
        {.title = windowTitle(), .work = [&](MP_Callbacks& dialog) {
             mask = targeting.Compute(m_image, CPixelTargetingMask::Feathering::On, {}, [&](int done, int total) {
                 dialog.SetPos(done, total);
                 return !dialog.IsCancelled();
             });
             return true;
         }});
    if (result != ORV_ProgressMarqueeResult::Succeeded)
        return {};
    if (!mask)
        MirellMessageBox(
            parentWidget(), Str(146044, "There isn't enough memory for the mask. Close other programs and try again."));
    return mask;
}
