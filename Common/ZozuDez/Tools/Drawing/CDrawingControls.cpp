#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"

#include "Common/PImage/Filters/Selection/CMagicWandSelector.h"
#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/BlendModeChoice.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QMenu>
#include <QToolButton>
#include <QWidgetAction>

using namespace Qt::StringLiterals;

namespace orv {

std::vector<CDrawingControls::Choice> GetKeepToChoices()
{
    return {{Str(28086, "Off"), DrawingOptions::s_notSmart}, {Str(28088, "Hue"), int(WandMode::Hue)},
        {Str(28089, "Brightness"), int(WandMode::Luminance)}, {Str(28090, "Colour"), int(WandMode::HueAndLightness)}};
}

QToolButton* MakeBarButton(const QString& icon, const QString& tip, const std::function<void()>& clicked)
{
    QToolButton* button = IconButton(icon, tip);
    button->setFocusPolicy(Qt::TabFocus);
    if (clicked)
        QObject::connect(button, &QToolButton::clicked, button, clicked);
    return button;
}

CMirellSpinControlAndSlider* MakeBarSlider(
    const QString& caption, int least, int greatest, int standard, const std::function<void(int)>& changed)
{
    auto* slider = new CMirellSpinControlAndSlider(
        caption, {.least = double(least), .greatest = double(greatest), .standard = double(standard)});
    slider->SetCaptionWidth(0);
    slider->setFixedWidth(144);
    slider->Slider()->setFocusPolicy(Qt::TabFocus);
    for (const auto signal : {&CMirellSpinControlAndSlider::ValueChanging, &CMirellSpinControlAndSlider::ValueChanged})
        QObject::connect(slider, signal, slider, [changed](double value) { changed(qRound(value)); });
    return slider;
}

namespace {

// Not the one that is being typed: its text would jump.
void Show(CMirellSpinControlAndSlider& slider, int value)
{
    if (qRound(slider.GetValue()) != value)
        slider.SetValue(value);
}

} // namespace

CDrawingControls::CDrawingControls(CDrawingTool& tool)
    : m_tool(tool)
{
}

void CDrawingControls::Follow(const std::function<void(const DrawingOptions&)>& show)
{
    show(m_tool.GetDrawingOptions());
    connect(&m_tool, &CDrawingTool::OptionsChanged, this, [this, show] { show(m_tool.GetDrawingOptions()); });
}

void CDrawingControls::AddWidth(const QString& caption)
{
    auto* slider = MakeBarSlider(caption, 1, 2, 1, [this](int width) { m_tool.SetNibWidth(width); });
    Add(caption, slider);
    Follow([this, slider](const DrawingOptions& options) {
        const double most = std::max(m_tool.GetMaxNibWidth(), 2);
        if (slider->Slider()->Greatest() != most)
            slider->SetRange({.least = 1, .greatest = most, .standard = std::min(most, 10.0)});
        Show(*slider, options.NibWidth);
    });
    slider->Slider()->SetLogarithmic();
}

void CDrawingControls::AddFeathering()
{
    AddSlider(Str(219002, "Feather"), &DrawingOptions::Feathering, 0, 100, 17);
}

CMirellSpinControlAndSlider* CDrawingControls::MakeOptionSlider(
    const QString& caption, int DrawingOptions::*option, int least, int greatest, int standard)
{
    auto* slider = MakeBarSlider(caption, least, greatest, standard,
        [this, option](int value) { m_tool.ChangeOptions([&](DrawingOptions& options) { options.*option = value; }); });
    Follow([slider, option](const DrawingOptions& options) { Show(*slider, options.*option); });
    return slider;
}

QWidget* CDrawingControls::AddSlider(
    const QString& caption, int DrawingOptions::*option, int least, int greatest, int standard)
{
    return Add(caption, MakeOptionSlider(caption, option, least, greatest, standard));
}

void CDrawingControls::AddOpacity()
{
    AddSlider(Str(26906, "Opacity"), &DrawingOptions::Opacity, 1, 100, 100);
}

void CDrawingControls::AddSpacing()
{
    auto* popup = new CDrawingControls(m_tool);
    popup->setMinimumHeight(Look::ControlHeight + 2 * Look::Step);
    QWidget* spacing = popup->AddSlider(Str(28138, "Spacing"), &DrawingOptions::Spacing, 1, 100, 25);
    popup->AddCheck(Str(219003, "Automatic"), &DrawingOptions::UseAutoSpacing);
    popup->Follow([spacing](const DrawingOptions& options) { spacing->setEnabled(!options.UseAutoSpacing); });

    auto* menu = new QMenu(this);
    auto* content = new QWidgetAction(menu);
    content->setDefaultWidget(popup);
    menu->addAction(content);
    QToolButton* button = MakeBarButton(u"three-dots"_s, Str(219004, "Spacing of the dabs"));
    connect(
        button, &QToolButton::clicked, menu, [=] { menu->popup(button->mapToGlobal(button->rect().bottomLeft())); });
    Add(button);
}

void CDrawingControls::AddBlendMode()
{
    QComboBox* modes = MakeBlendModeChoice();
    modes->setFocusPolicy(Qt::TabFocus);
    Add(Str(219005, "Blend"), modes);
    connect(modes, &QComboBox::activated, this,
        [this](int mode) { m_tool.ChangeOptions([&](DrawingOptions& options) { options.BlendMode = mode; }); });
    Follow([modes](const DrawingOptions& options) { modes->setCurrentIndex(options.BlendMode); });
}

QWidget* CDrawingControls::AddChoice(
    const QString& caption, int DrawingOptions::*option, const std::vector<Choice>& choices)
{
    auto* list = new QComboBox;
    list->setFocusPolicy(Qt::TabFocus);
    for (const Choice& choice : choices)
        list->addItem(choice.text, choice.value);
    connect(list, &QComboBox::activated, this, [=, this] {
        m_tool.ChangeOptions([&](DrawingOptions& options) { options.*option = list->currentData().toInt(); });
    });
    Follow([=](const DrawingOptions& options) { list->setCurrentIndex(std::max(list->findData(options.*option), 0)); });
    return Add(caption, list);
}

void CDrawingControls::AddToggles(int DrawingOptions::*option, const std::vector<Choice>& choices)
{
    auto* group = new QWidget;
    auto* row = new QHBoxLayout(group);
    row->setContentsMargins({});
    row->setSpacing(0);
    for (const Choice& choice : choices) {
        const int value = choice.value;
        QToolButton* button = MakeBarButton(choice.icon, choice.text,
            [=, this] { m_tool.ChangeOptions([&](DrawingOptions& options) { options.*option = value; }); });
        button->setCheckable(true);
        row->addWidget(button);
        Follow([=](const DrawingOptions& options) { button->setChecked(options.*option == value); });
    }
    Add(group);
}

void CDrawingControls::AddCheck(const QString& text, bool DrawingOptions::*option)
{
    auto* box = new QCheckBox(text);
    box->setFocusPolicy(Qt::TabFocus);
    Add(box);
    connect(box, &QCheckBox::clicked, this,
        [this, option](bool isOn) { m_tool.ChangeOptions([&](DrawingOptions& options) { options.*option = isOn; }); });
    Follow([=](const DrawingOptions& options) { box->setChecked(options.*option); });
}

void CDrawingControls::AddSelectionAdjustment()
{
    CEditSelection* selection = &m_tool.Session().Selection();
    const auto change = [selection](auto FilterOptions::*option, auto value) {
        FilterOptions options = selection->GetOptions();
        options.*option = value;
        selection->SetOptions(options);
    };
    QToolButton* use = MakeBarButton(u"select-rectangle"_s, Str(219006, "Keep inside the selection"));
    use->setCheckable(true);
    connect(use, &QToolButton::clicked, this, [change](bool isOn) { change(&FilterOptions::useSelection, isOn); });
    auto* feather = MakeBarSlider(Str(219007, "Feather the selection"), 0, 100, 0,
        [change](int percent) { change(&FilterOptions::featherPercent, percent); });
    feather->setToolTip(Str(219007, "Feather the selection"));

    auto* group = new CEditModeToolbar(this);
    group->AddButtons({use,
        MakeBarButton(
            u"circle-half"_s, Str(26149, "Invert the selection"), [selection] { selection->InvertSelection(); }),
        feather});
    AddAtRight(group);
    const auto show = [=] {
        group->setVisible(selection->HasSelection());
        use->setChecked(selection->GetOptions().useSelection);
        Show(*feather, selection->GetOptions().featherPercent);
    };
    show();
    connect(selection, &CEditSelection::LimitsChanged, this, show);
}

} // namespace orv
