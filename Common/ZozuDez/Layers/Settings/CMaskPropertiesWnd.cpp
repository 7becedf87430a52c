#include "Common/ZozuDez/Layers/Settings/CMaskPropertiesWnd.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QPushButton>

namespace orv {

CMaskPropertiesWnd::CMaskPropertiesWnd(CEditMgr& session)
    : m_shown(new QCheckBox(Str(29266, "Show the mask")))
    , m_switch(PushButton(Str(32615, "Switch off")))
{
    CEditMasks* masks = &session.Masks();
    const CEMMultiLayerManager* document = session.Document().get();
    m_feathering = MakeLiveSlider(session, Str(26957, "Feathering"), {},
        [=](double pixels) { masks->SetMaskFeathering(document->GetSelectedLayerIndex(), qRound(pixels)); });
    QPushButton* invert = PushButton(Str(417, "Invert").remove(u'&'));
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(6);
    grid->addWidget(m_feathering, 0, 0, 1, 2);
    grid->addWidget(m_shown, 1, 0, 1, 2);
    grid->addWidget(m_switch, 2, 0);
    grid->addWidget(invert, 2, 1);

    connect(m_shown, &QCheckBox::clicked, this,
        [=](bool isOn) { masks->ShowMask(document->GetSelectedLayerIndex(), isOn); });
    connect(m_switch, &QPushButton::clicked, this, [=] {
        const int index = document->GetSelectedLayerIndex();
        masks->SetMaskEnabled(index, !document->IsLayerMaskEnabled(index));
    });
    connect(invert, &QPushButton::clicked, this, [=] { masks->InvertMask(document->GetSelectedLayerIndex()); });
}

void CMaskPropertiesWnd::Refresh(const LayerProperties& layer)
{
    ShowValue(*m_feathering, layer.maskFeathering);
    m_shown->setChecked(layer.maskShown);
    m_switch->setText(layer.maskEnabled ? Str(32615, "Switch off") : Str(32616, "Switch on"));
}

} // namespace orv
