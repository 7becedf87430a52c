#include "Products/Mirell/MergePictures/HDRManageDialog.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/Combine/CombineCommands.h"

#include <QVBoxLayout>

using namespace orv;

HDRManageDialog::HDRManageDialog(QWidget* owner, const std::vector<CDIBPtr>& pictures)
    : CMirellDialog(owner, Str(32966, "HDR merge"), 480)
    , m_look(new CHDRLook(GetHDRFusion(), Str(221044, "These pictures can't be merged.")))
{
    Body()->addWidget(m_look);
    SetAction(Str(146052, "Merge"));
    m_look->Show(pictures, true);
}
