#include "Common/ZozuDez/Layers/Combine/CombineDialogs.h"

#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

namespace orv {

namespace {

constexpr QSize PreviewSize(440, 280);

CDIBPtr Styled(const CDIBPtr& merged, const std::optional<LayerFusion::ToneStyle>& style, const Progress& progress)
{
    const CDIBPtr styled = merged && style ? style->apply(merged, progress) : CDIBPtr();
    return styled ? styled : merged;
}

CDIBPtr MergeReduced(LayerFusion::Images images, bool aligns, const LayerFusion& fusion, const Progress& progress)
{
    const QSize whole = images.front()->GetSize();
    const QSize size = whole.scaled(PreviewSize * 2, Qt::KeepAspectRatio).boundedTo(whole).expandedTo({1, 1});
    for (CDIBPtr& image : images)
        if (!(image = IP_Resize(image, size, ResizeKind::Average, progress)))
            return {};
    if (aligns)
        images = fusion.alignExposures(images, progress);
    return images.size() < 2 ? CDIBPtr() : fusion.blendExposures(images, progress);
}

} // namespace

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
    , m_fusion(std::move(fusion))
    , m_styles(new QComboBox(this))
    , m_preview(new QLabel)
{
    for (const LayerFusion::ToneStyle& style : m_fusion.toneStyles)
        m_styles->addItem(style.name);
    m_styles->setCurrentIndex(std::max(m_styles->findText(Str(41082, "Natural"), Qt::MatchStartsWith), 0));
    m_fusion.toneStyles.empty() ? m_styles->hide() : m_form->AddRow(Str(146053, "Style"), m_styles);
    m_preview->setAccessibleName(Str(28036, "Preview"));
    m_preview->setAlignment(Qt::AlignCenter);
    m_preview->setMinimumSize(PreviewSize);
    m_preview->setAutoFillBackground(true);
    m_preview->setBackgroundRole(QPalette::Midlight);
    Body()->insertWidget(0, m_preview);
    connect(m_styles, &QComboBox::currentIndexChanged, this, &HDREditDialog::OnChoiceChanged);
    HDREditDialog::OnChoiceChanged();
}

std::optional<LayerFusion::ToneStyle> HDREditDialog::GetStyle() const
{
    return m_styles->currentIndex() < 0 ? std::nullopt
                                        : std::optional(m_fusion.toneStyles[size_t(m_styles->currentIndex())]);
}

void HDREditDialog::OnChoiceChanged()
{
    const int count = ++m_count;
    m_preview->clear();
    if (GetChosenImages().size() < 2)
        return m_runner.Cancel();
    m_preview->setText(Str(32968, "Merging the pictures…"));
    CDIBPtr* kept = &m_merged[TakesAllLayers()][Aligns()];
    m_runner.Run([this, count, kept, known = *kept, images = GetChosenImages(), aligns = Aligns(), style = GetStyle()](
                     const std::stop_token& stop) {
        const Progress goesOn = [&](int, int) { return !stop.stop_requested(); };
        const CDIBPtr merged = known ? known : MergeReduced(images, aligns, m_fusion, goesOn);
        QMetaObject::invokeMethod(this, [this, count, kept, merged, shown = ToQImage(Styled(merged, style, goesOn))] {
            if (count != m_count)
                return;
            *kept = merged;
            if (shown.isNull())
                return m_preview->setText(Str(146054, "These layers can't be merged. Try without aligning them."));
            QPixmap picture = QPixmap::fromImage(
                shown.scaled(PreviewSize * devicePixelRatioF(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
            picture.setDevicePixelRatio(devicePixelRatioF());
            m_preview->setPixmap(picture);
        });
    });
}

} // namespace orv
