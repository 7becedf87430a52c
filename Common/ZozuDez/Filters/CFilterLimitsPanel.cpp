#include "Common/ZozuDez/Filters/CFilterLimitsPanel.h"

#include "Common/PImage/Blend/BlendMode.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Filters/Colour/CChannelMap.h"
#include "Common/PImage/Targeting/CPixelTargetingMask.h"
#include "Common/PImage/Targeting/PixelTargetingMaskParams.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/UIControls/BlendModeChoice.h"
#include "Common/UIControls/Targeting/CPixelTargetingControls.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CBrushControlsDlg.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Session/Filtering/FilterLimits.h"
#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"
#include "Common/ZozuDez/Session/IFilterCB.h"
#include "Common/ZozuDez/Undo/EditState.h"

#include <QComboBox>
#include <QToolButton>
#include <QVBoxLayout>

namespace orv {

using namespace Qt::StringLiterals;

CFilterLimitsPanel::CFilterLimitsPanel(CEditMgr& session)
    : m_session(session)
{
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(MakeBlending());
    if (session.FilterSelection()->HasSelection())
        column->addWidget(MakeSelection());
    auto* brush = new CBrushControlsDlg(session);
    connect(brush, &CBrushControlsDlg::PaintingChanged, this, &CFilterLimitsPanel::PaintingChanged);
    column->addWidget(brush);
    column->addWidget(MakeTargeting());
}

void CFilterLimitsPanel::SetTraits(const FilterTraits& traits)
{
    setVisible(!traits.ignoresSelection && !traits.filtersSelection && !traits.opensOtherFilters);
    const CDIBPtr source = m_session.FilterPictures().GetSourceImage();
    m_pChannel->setVisible(traits.hasChannels && source && !source->IsGrayscale());
}

void CFilterLimitsPanel::Change(const std::function<void(FilterOptions&)>& change)
{
    FilterOptions options = m_session.FilterSelection()->GetOptions();
    change(options);
    m_session.FilterSelection()->SetOptions(options);
}

void CFilterLimitsPanel::Follow(const std::function<void(const FilterOptions&)>& show)
{
    const auto showNow = [this, show] { show(m_session.FilterSelection()->GetOptions()); };
    connect(&m_session.Selection(), &CEditSelection::LimitsChanged, this, showNow);
    showNow();
}

QWidget* CFilterLimitsPanel::MakeSlider(const QString& caption, int standard, int FilterOptions::*member)
{
    using Line = CMirellSpinControlAndSlider;
    auto* line = new Line(caption, {.standard = double(standard)});
    for (const auto signal : {&Line::ValueChanging, &Line::ValueChanged})
        connect(line, signal, this,
            [this, member](double value) { Change([&](FilterOptions& options) { options.*member = int(value); }); });
    Follow([line, member](const FilterOptions& options) {
        if (line->GetValue() != options.*member)
            line->SetValue(options.*member);
    });
    return line;
}

CPropsGroup* CFilterLimitsPanel::MakeBlending()
{
    auto* group = new CPropsGroup(Str(143127, "Blending"), CPropsGroup::Style::Panel);
    connect(group->AddTool(u"arrow-return-left"_s, Str(143197, "Reset blending")), &QToolButton::clicked, this, [this] {
        Change([](FilterOptions& options) {
            options = {.useSelection = options.useSelection, .featherPercent = options.featherPercent};
        });
    });
    QComboBox* mode = MakeBlendModeChoice();
    connect(mode, &QComboBox::activated, this,
        [this](int index) { Change([&](FilterOptions& options) { options.blendMode = BlendMode(index); }); });

    auto* channel = new QComboBox;
    channel->addItems({Str(143198, "All"), Str(27211, "Red"), Str(27212, "Green"), Str(27213, "Blue"),
        Str(28088, "Hue"), Str(8165, "Saturation"), Str(26797, "Lightness"), Str(143199, "Cyan"), Str(27629, "Magenta"),
        Str(27624, "Yellow"), Str(143200, "Black"), Str(143201, "Lab lightness"), Str(143202, "Lab green to red"),
        Str(143203, "Lab blue to yellow")});
    for (int index = 0; index < channel->count(); ++index)
        channel->setItemData(index, index);
    channel->addItem(Str(143060, "Edges only"), int(ChannelMode::Edges));
    connect(channel, &QComboBox::activated, this, [this, channel] {
        Change([&](FilterOptions& options) { options.channel = ChannelMode(channel->currentData().toInt()); });
    });

    group->Body()->addWidget(CaptionedRow(Str(143128, "Mode"), mode));
    group->Body()->addWidget(MakeSlider(Str(26906, "Opacity"), 100, &FilterOptions::opacity));
    group->Body()->addWidget(m_pChannel = CaptionedRow(Str(143085, "Channel"), channel));
    Follow([=](const FilterOptions& options) {
        mode->setCurrentIndex(int(options.blendMode));
        channel->setCurrentIndex(channel->findData(int(options.channel)));
        group->SetChanged(options.IsBlending() || options.channel != ChannelMode::None);
    });
    return group;
}

CPropsGroup* CFilterLimitsPanel::MakeSelection()
{
    auto* group = new CPropsGroup(Str(26070, "Selection"), CPropsGroup::Style::Panel);
    QToolButton* use = group->AddSwitch(Str(143204, "Change only what is selected"));
    connect(use, &QToolButton::clicked, this,
        [this](bool isOn) { Change([&](FilterOptions& options) { options.useSelection = isOn; }); });
    QWidget* feather = MakeSlider(Str(26957, "Feathering"), 0, &FilterOptions::featherPercent);
    group->Body()->addWidget(feather);
    Follow([=](const FilterOptions& options) {
        use->setChecked(options.useSelection);
        feather->setEnabled(options.useSelection);
    });
    return group;
}

CPropsGroup* CFilterLimitsPanel::MakeTargeting()
{
    auto* group = new CPropsGroup(Str(27929, "Pixel targeting"), CPropsGroup::Style::Panel);
    QToolButton* use = group->AddSwitch(Str(143117, "Change only certain tones and colours"));
    use->setChecked(false);
    group->SetOpen(false);
    connect(use, &QToolButton::toggled, this, [this, group](bool isOn) { Target(*group, isOn); });
    connect(group, &CPropsGroup::OpenChanged, use, [use](bool isOpen) { use->setChecked(isOpen || use->isChecked()); });
    return group;
}

void CFilterLimitsPanel::Target(CPropsGroup& group, bool isOn)
{
    if (!m_pTargeting) {
        group.Body()->addWidget(m_pTargeting = new CPixelTargetingControls(group.GetTitle()));
        m_pTargeting->ShowOptionControls(false);
        const auto showPicture = [this] { m_pTargeting->SetImage(m_session.FilterPictures().GetSourceThumbnail(600)); };
        showPicture();
        connect(&m_session.Filters(), &CFilterSession::FilterApplied, this, showPicture);
        connect(m_pTargeting, &CPixelTargetingControls::SettingsChanged, this, [this, &group] { Target(group, true); });
    }
    group.SetOpen(isOn);
    group.SetChanged(isOn);
    const auto settings = std::make_shared<const PixelTargetingMaskParams>(m_pTargeting->GetSettings());
    const auto makeMask = [settings](const CDIBPtr& source) { return CPixelTargetingMask(*settings).Compute(source); };
    m_session.Selection().SetPixelTargeting(isOn ? PixelTargeting{makeMask, settings} : PixelTargeting());
}

} // namespace orv
