#include "Common/ZozuDez/Layers/Combine/CombineDialogs.h"

#include "Common/ThemeLib/TabOrder.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/Combine/CHDRLook.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

namespace orv {

AutoBlendDlg::AutoBlendDlg(QWidget* owner)
    : CMirellDialog(owner, Str(32601, "Blend layers"), 400)
    , m_byFocus(new QRadioButton(Str(146045, "By &focus: what is sharpest in each")))
{
    Body()->addWidget(m_byFocus);
    Body()->addWidget(new QRadioButton(Str(146046, "As &HDR: what is best exposed in each")));
    Body()->addWidget(Note(Str(146047, "The result becomes a new layer on top.")));
    m_byFocus->setChecked(true);
    SetAction(Str(146048, "Blend"));
}

LayerBlending AutoBlendDlg::GetResult() const
{
    return m_byFocus->isChecked() ? LayerBlending::Focus : LayerBlending::HDR;
}

CStackDialog::CStackDialog(
    QWidget* owner, const DocumentState& document, const QString& title, const QString& action, const QString& tooFew)
    : CMirellDialog(owner, title, 480)
    , m_form(new CFormPage(100))
    , m_layers(new QComboBox)
{
    for (auto layer = document.layers.rbegin(); layer != document.layers.rend(); ++layer)
        if (layer->IsImageLayer() && layer->GetProperties().visible) {
            m_images[0].push_back(layer->GetImage());
            if (layer->IsSelected())
                m_images[1].push_back(layer->GetImage());
        }
    m_layers->addItems({Str(45384, "All layers"), Str(45385, "Selected layers")});
    m_layers->setCurrentIndex(m_images[1].size() > 1 ? 1 : 0);
    m_form->AddRow(Str(23352, "Layers"), m_layers);
    m_aligns = m_form->AddCheck(Str(146049, "&Align them first"), true);
    m_keeps = m_form->AddCheck(Str(146050, "&Keep them below the result"), true);
    QLabel* refusal = Note(tooFew);
    Body()->addWidget(m_form);
    Body()->addWidget(refusal);
    const auto check = [this, refusal, button = SetAction(action)] {
        button->setEnabled(GetChosenImages().size() > 1);
        refusal->setVisible(!button->isEnabled());
    };
    check();
    connect(m_layers, &QComboBox::currentIndexChanged, this, check);
    connect(m_layers, &QComboBox::currentIndexChanged, this, &CStackDialog::OnChoiceChanged);
    connect(m_aligns, &QCheckBox::toggled, this, &CStackDialog::OnChoiceChanged);
}

bool CStackDialog::TakesAllLayers() const
{
    return m_layers->currentIndex() == 0;
}

bool CStackDialog::Aligns() const
{
    return m_aligns->isChecked();
}

bool CStackDialog::KeepsSources() const
{
    return m_keeps->isChecked();
}

FocusStackDlg::FocusStackDlg(QWidget* owner, const DocumentState& document)
    : CStackDialog(owner, document, Str(32965, "Focus stack"), Str(146051, "Stack"),
        Str(45449, "A focus stack needs at least two picture layers."))
{
}

HDREditDialog::HDREditDialog(QWidget* owner, const DocumentState& document, LayerFusion fusion)
    : CStackDialog(owner, document, Str(32966, "HDR merge"), Str(146052, "Merge"),
        Str(45448, "An HDR merge needs at least two picture layers."))
    , m_look(new CHDRLook(std::move(fusion), Str(146054, "These layers can't be merged. Try without aligning them.")))
{
    Body()->insertWidget(0, m_look);
    PutNextInTabOrder(m_look->findChild<QComboBox*>(), *m_form);
    HDREditDialog::OnChoiceChanged();
}

std::optional<LayerFusion::ToneStyle> HDREditDialog::GetStyle() const
{
    return m_look->GetStyle();
}

void HDREditDialog::OnChoiceChanged()
{
    m_look->Show(GetChosenImages(), Aligns());
}

} // namespace orv
