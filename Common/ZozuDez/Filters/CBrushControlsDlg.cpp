#include "Common/ZozuDez/Filters/CBrushControlsDlg.h"

#include "Common/PImage/Drawing/BrushKind.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CFilterLimitsPanel.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Session/IEditTool.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustment.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustmentInstructions.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLayout>
#include <QToolButton>

namespace orv {

using namespace Qt::StringLiterals;

namespace {

RegKey BrushingKey()
{
    return EditSettingsKey(u"Brushing"_s);
}

} // namespace

CBrushControlsDlg::CBrushControlsDlg(CEditMgr& session)
    : CPropsGroup(Str(143221, "Edit brush"), Style::Panel)
    , m_session(session)
    , m_pSwitch(AddSwitch(Str(143222, "Paint where the filter acts")))
    , m_pKind(new QComboBox)
{
    m_pSwitch->setChecked(false);
    m_pSwitch->setShortcut(Qt::Key_B); // which is free while a filter is open
    SetOpen(false);
    for (const auto& [kind, name] : {std::pair(PageBrushTool, Str(8211, "Brush")),
             {LinearMaskTool, Str(26234, "Linear gradient")}, {RadialMaskTool, Str(26233, "Radial gradient")}})
        m_pKind->addItem(name, int(kind));
    QLabel* hint = Note({});
    hint->setWordWrap(true);
    connect(this, &CBrushControlsDlg::ToolChanged, hint, [this, hint] {
        hint->setText(m_pKind->currentData() == PageBrushTool
                ? Str(143223, "Paint the effect on, or take it away with the right mouse button.")
                : Str(143224, "Drag in the picture to place the gradient."));
    });
    Body()->addWidget(CaptionedRow(Str(143034, "Kind"), m_pKind));
    Body()->addWidget(hint);

    const auto option = [this](const QString& caption, int least, int toolKind, int DrawingOptions::*member) {
        return AddSlider(
            caption, least, toolKind, [member](CDrawingTool& tool) { return tool.GetDrawingOptions().*member; },
            [member](CDrawingTool& tool, int value) {
                tool.ChangeOptions([&](DrawingOptions& options) { options.*member = value; });
            });
    };
    AddSlider(
        Str(26393, "Size"), 1, PageBrushTool,
        [](CDrawingTool& tool) { return qRound(100.0 * tool.GetDrawingOptions().NibWidth / tool.GetMaxNibWidth()); },
        [](CDrawingTool& tool, int percent) { tool.SetNibWidth(qRound(percent / 100.0 * tool.GetMaxNibWidth())); });
    option(Str(26957, "Feathering"), 0, PageBrushTool, &DrawingOptions::Feathering);
    option(Str(26301, "Pressure"), 1, PageBrushTool, &DrawingOptions::Pressure);
    AddKeepTo(option(Str(28078, "Sensitivity"), 1, PageBrushTool, &DrawingOptions::SmartSensitivity));
    option(Str(26957, "Feathering"), 0, RadialMaskTool, &DrawingOptions::RealFeatheringRadius);
    option(Str(27011, "Squareness"), 0, RadialMaskTool, &DrawingOptions::CornerRoundness);
    Body()->addLayout(MakeMaskButtons());
    m_keeping.setSingleShot(true);
    m_keeping.setInterval(500); // not for each step of a slider
    connect(&m_keeping, &QTimer::timeout, this, &CBrushControlsDlg::KeepBrush);

    connect(m_pSwitch, &QToolButton::toggled, this, &CBrushControlsDlg::Switch);
    connect(m_pKind, &QComboBox::activated, this, &CBrushControlsDlg::Switch);
    connect(this, &CPropsGroup::OpenChanged, this,
        [this](bool isOpen) { m_pSwitch->setChecked(isOpen || m_pSwitch->isChecked()); });
}

CDrawingTool* CBrushControlsDlg::Tool() const
{
    return dynamic_cast<CDrawingTool*>(m_session.Tools().GetTool(ToolFamily::Drawing));
}

CMirellSpinControlAndSlider* CBrushControlsDlg::AddSlider(const QString& caption, int least, int toolKind,
    const std::function<int(CDrawingTool&)>& get, const std::function<void(CDrawingTool&, int)>& set)
{
    using Line = CMirellSpinControlAndSlider;
    auto* line = new Line(caption, {double(least), 100, 50});
    Body()->addWidget(line);
    for (const auto signal : {&Line::ValueChanging, &Line::ValueChanged})
        connect(line, signal, this, [this, set](double value) {
            if (CDrawingTool* tool = Tool())
                set(*tool, int(value));
        });
    connect(this, &CBrushControlsDlg::ToolChanged, line, [=, this] {
        line->setVisible(m_pKind->currentData() == toolKind);
        if (CDrawingTool* tool = Tool(); tool && line->GetValue() != get(*tool))
            line->SetValue(get(*tool));
    });
    return line;
}

// Above its sensitivity, which only counts with it.
void CBrushControlsDlg::AddKeepTo(CMirellSpinControlAndSlider* sensitivity)
{
    auto* choice = new QComboBox;
    choice->setToolTip(Str(301110, "Paints only what looks like the place under the middle of the brush"));
    for (const auto& [text, value, icon] : GetKeepToChoices())
        choice->addItem(text, value);
    QWidget* row = CaptionedRow(Str(219041, "Keep to"), choice);
    Body()->insertWidget(Body()->indexOf(sensitivity), row);
    connect(choice, &QComboBox::activated, this, [=, this] {
        if (CDrawingTool* tool = Tool())
            tool->ChangeOptions([&](DrawingOptions& options) { options.SmartType = choice->currentData().toInt(); });
    });
    connect(this, &CBrushControlsDlg::ToolChanged, row, [=, this] {
        row->setVisible(m_pKind->currentData() == PageBrushTool);
        const CDrawingTool* tool = Tool();
        const int kept = tool ? tool->GetDrawingOptions().SmartType : DrawingOptions::s_notSmart;
        choice->setCurrentIndex(std::max(choice->findData(kept), 0));
        sensitivity->setEnabled(kept != DrawingOptions::s_notSmart);
    });
}

QWidget* CBrushControlsDlg::MakeMaskColour()
{
    const QString value = u"Brush stroke preview color"_s;
    CSelectiveAdjustment& masks = m_session.Brushes();
    const QColor kept = ToQColor(ColorRef(BrushingKey().GetDWORD(value, 255)));
    masks.SetOverlayColour(ToQuad(kept));
    auto* button = new CMirellColorButton(Str(301111, "Colour of the mask"), kept);
    connect(button, &CMirellColorButton::ColorChanged, &masks, [=, &masks](const QColor& colour) {
        masks.SetOverlayColour(ToQuad(colour));
        BrushingKey().SetDWORD(value, uint32_t(ToColorRef(colour)));
    });
    return button;
}

// As it was left, whichever filter that was for.
void CBrushControlsDlg::TakeKeptBrush(CDrawingTool& tool)
{
    const auto kept = [key = BrushingKey()](const QString& name, int standard) {
        return int(std::min(key.GetDWORD(name, uint32_t(standard)), 100U));
    };
    tool.ChangeOptions([&](DrawingOptions& options) {
        options = {.Feathering = kept(u"Feathering"_s, 25),
            .BrushKind = BrushKind::Mask,
            .Pressure = std::max(kept(u"Pressure"_s, 100), 1)};
    });
    tool.SetNibWidth(kept(u"Nib width"_s, 33) * tool.GetMaxNibWidth() / 100);
}

void CBrushControlsDlg::KeepBrush()
{
    const CDrawingTool* tool = Tool();
    if (!tool || tool->GetDrawingOptions().BrushKind != BrushKind::Mask)
        return;
    const RegKey key = BrushingKey();
    const int width = qRound(100.0 * tool->GetDrawingOptions().NibWidth / tool->GetMaxNibWidth());
    key.SetDWORD(u"Nib width"_s, uint32_t(std::max(width, 1)));
    key.SetDWORD(u"Feathering"_s, uint32_t(tool->GetDrawingOptions().Feathering));
    key.SetDWORD(u"Pressure"_s, uint32_t(tool->GetDrawingOptions().Pressure));
}

QLayout* CBrushControlsDlg::MakeMaskButtons()
{
    CSelectiveAdjustment& masks = m_session.Brushes();
    auto* row = new QHBoxLayout;
    row->setSpacing(0);
    auto* veil = new QCheckBox(Str(26162, "Show the mask"));
    connect(veil, &QCheckBox::clicked, &masks, &CSelectiveAdjustment::ShowOverlay);
    connect(&masks, &CSelectiveAdjustment::OverlayChanged, veil,
        [veil, &masks] { veil->setChecked(masks.IsOverlayShown()); });
    row->addWidget(veil, 1);
    row->addWidget(MakeMaskColour());
    const auto add = [&](const QString& icon, const QString& tip, auto act) {
        QToolButton* button = IconButton(icon, tip);
        connect(button, &QToolButton::clicked, this, [&masks, act] { (masks.*act)(); });
        row->addWidget(button);
        return button;
    };
    add(u"circle-half"_s, Str(26210, "Invert the mask"), &CSelectiveAdjustment::InvertMask);
    add(u"circle-fill"_s, Str(143225, "Paint the whole picture"), &CSelectiveAdjustment::FillMask);
    add(u"x-circle"_s, Str(26207, "Clear the mask"), &CSelectiveAdjustment::ClearMask);
    QToolButton* last = add(
        u"clock-history"_s, Str(143226, "Use the mask of the last filter"), &CSelectiveAdjustment::RestoreSavedMask);
    last->setEnabled(masks.HasSavedMask());
    connect(&m_session.Filters(), &CFilterSession::FilterApplied, last,
        [last, &masks] { last->setEnabled(masks.HasSavedMask()); });
    return row;
}

void CBrushControlsDlg::Switch()
{
    if (m_keeping.isActive())
        KeepBrush();
    m_keeping.stop();
    const bool isOn = m_pSwitch->isChecked();
    const int kind = isOn ? m_pKind->currentData().toInt() : NoTool;
    SetOpen(isOn);
    SetChanged(isOn);
    m_session.Tools().CreateTool(ToolFamily::Drawing, NoTool); // finishes on the mask that it began on
    const SAKind mask = kind == PageBrushTool ? SAKind::Brush
        : kind == LinearMaskTool              ? SAKind::LinearGradient
                                              : SAKind::RadialGradient;
    m_session.Brushes().ActivateAdjustmentTarget(isOn ? SAKey{mask, SATab::Edit} : SAKey());
    Q_EMIT PaintingChanged(isOn);
    m_session.Tools().CreateTool(ToolFamily::Drawing, kind);
    if (CDrawingTool* tool = Tool()) {
        connect(tool, &CDrawingTool::OptionsChanged, this, &CBrushControlsDlg::ToolChanged);
        if (kind == PageBrushTool) {
            TakeKeptBrush(*tool);
            connect(tool, &CDrawingTool::OptionsChanged, &m_keeping, qOverload<>(&QTimer::start));
        }
    }
    Q_EMIT ToolChanged();
}

} // namespace orv
