// Adjustments for a part of the picture: eight brushes, or linear or radial gradients, each with its own values.
#include "Common/PImage/Drawing/ShapeInstructions.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellMultiToggleButton.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/CurveControl.h"
#include "Common/UIControls/Targeting/CPixelTargetingPopupDlg.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"
#include "Common/ZozuDez/Develop/Groups/MaskTools.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QComboBox>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using P = CDevelopParams;
using Entry = SelectiveAdjustmentEntry;
using Row = CMirellSpinControlAndSlider;

class CLocalEditor final
    : public QObject
    , private IMaskTarget {
public:
    CLocalEditor(CDevelopGroup& group, MaskKind kind, AdjustmentFamily family);

private:
    [[nodiscard]] const Entry& EntryOf(const P& params) const
    {
        return params.GetSelectiveGroup(m_kind, m_family).Entries[m_pChoice->currentIndex()];
    }
    [[nodiscard]] Entry& EntryOf(P& params) const; // to be changed: it is in use and on from now
    template<typename Value>
    [[nodiscard]] DevelopNumber NumberOf(Value CSelectiveAdjustmentSettings::*field, double unit = 1) const
    {
        return DevelopNumber([=, this](auto& p) -> decltype(auto) { return this->EntryOf(p).*field; }, unit);
    }
    [[nodiscard]] DevelopNumber ShapeNumber(int CSelectiveAdjustmentSettings::*field) const;
    void Change(const std::function<void(Entry&)>& edit, const QString& what);

    const Entry& GetEntry() const override { return EntryOf(m_group.Params()); }
    Brush GetBrush() const override
    {
        return {m_brush[0]->GetValue(), m_brush[1]->GetValue(), m_brush[2]->GetValue(),
            m_pKeepsTo->currentData().toInt(), m_pSensitivity->GetValue()};
    }
    void SetStrokes(const QStringList& strokes) override
    {
        m_group.Change([&](P& p) { EntryOf(p).Strokes = strokes; });
    }
    void EndStroke() override { m_group.Commit(Str(150079, "Mask")); }
    bool TurnWheel(const ToolMouse& mouse, int delta) override
    {
        return m_wheel.Turn(mouse, delta, *m_brush[0], *m_brush[1]);
    }

    void AddChoice();
    void AddShape();
    void AddTuning();
    void AddCurve();
    void ShowMask();
    void PointAt(int index); // its mask is shown, whatever tool is in use; -1: none
    bool eventFilter(QObject* watched, QEvent* event) override;
    [[nodiscard]] QWidget* MakeMaskColour();
    void Invert(Entry& entry) const;
    void AskForLimits();

    CDevelopGroup& m_group;
    const MaskKind m_kind;
    const AdjustmentFamily m_family;
    QComboBox* const m_pChoice = MakeChoice();
    QCheckBox* const m_pShowMask = new QCheckBox(Str(150221, "Show mask"));
    QToolButton* m_pTool = nullptr;
    std::array<Row*, 3> m_brush{};
    CBrushWheel m_wheel;
    QComboBox* m_pKeepsTo = nullptr;
    Row* m_pSensitivity = nullptr;
    int m_pointedAt = -1;
};

CLocalEditor::CLocalEditor(CDevelopGroup& group, MaskKind kind, AdjustmentFamily family)
    : QObject(&group)
    , m_group(group)
    , m_kind(kind)
    , m_family(family)
{
    const bool isBrush = kind == MaskKind::Brush;
    m_pTool = group.MakeToolButton(
        isBrush ? u"brush"_s : u"arrows-move"_s,
        isBrush ? Str(150222, "Paint where it shall act; the right button erases")
                : Str(150223, "Drag on the picture, then its handles"),
        [this] { return MakeMaskTool(m_kind, m_group.Preview(), *this); },
        isBrush ? Str(150224, "Paint") : Str(150225, "Place"));
    group.AddRow({}, {m_pTool, nullptr, m_pShowMask, MakeMaskColour()});
    connect(m_pShowMask, &QCheckBox::toggled, this, &CLocalEditor::ShowMask);
    connect(m_pTool, &QToolButton::toggled, this, &CLocalEditor::ShowMask);
    group.Show([this](auto&) { PointAt(m_pointedAt); }); // another picture may have no mask there
    AddChoice();
    AddShape();
    if (family == AdjustmentFamily::Tuning)
        AddTuning();
    else
        group.AddSliders({
            {Str(150226, "Sharpness"), NumberOf(&Entry::Sharpness), -100},
            {Str(150227, "Noise"), NumberOf(&Entry::LumaNoise), -100},
            {Str(150228, "Colour noise"), NumberOf(&Entry::ColorNoise), -100},
        });
}

Entry& CLocalEditor::EntryOf(P& params) const
{
    Entry& entry = params.GetSelectiveGroup(m_kind, m_family).Entries[m_pChoice->currentIndex()];
    entry.Enabled = entry.Active = true;
    return entry;
}

void CLocalEditor::Change(const std::function<void(Entry&)>& edit, const QString& what)
{
    m_group.Change([&](P& p) { edit(EntryOf(p)); }, what);
}

void CLocalEditor::AddChoice()
{
    m_pChoice->setAccessibleName(Str(150229, "Which"));
    for (int index = 0; index < CSelectiveAdjustmentGroup::s_entryCount; ++index)
        m_pChoice->addItem({});
    m_group.Show([this](const P& p) {
        for (int index = 0; index < m_pChoice->count(); ++index) {
            const bool isFree = p.GetSelectiveGroup(m_kind, m_family).Entries[index].Strokes.isEmpty();
            m_pChoice->setItemText(index, (isFree ? Str(150230, "%1 (empty)") : u"%1"_s).arg(index + 1));
        }
    });
    connect(m_pChoice, &QComboBox::activated, this, [this] {
        m_group.Refresh();
        m_group.Preview().View().update(); // its handles
    });
    connect(m_pChoice, &QComboBox::highlighted, this, &CLocalEditor::PointAt);
    m_pChoice->installEventFilter(this);
    m_pChoice->view()->installEventFilter(this);
    const DevelopNumber isOn{
        [this](const P& p) { return EntryOf(p).Active; }, [this](P& p, double on) { EntryOf(p).Active = on != 0; }};
    QWidget* use = m_group.MakeCheck(Str(150231, "On"), isOn);
    QToolButton* clear = IconButton(u"trash3"_s, Str(150232, "Delete this one"));
    connect(clear, &QToolButton::clicked, this,
        [this] { Change([](Entry& entry) { entry = {}; }, Str(150026, "Delete")); });
    for (QWidget* widget : {use, static_cast<QWidget*>(clear)})
        m_group.EnableIf(widget, [this](const P& p) { return EntryOf(p).Enabled; });
    m_group.AddRow(Str(150229, "Which"), {m_pChoice, use, clear});
}

void CLocalEditor::AddShape()
{
    if (m_kind == MaskKind::Brush) {
        m_brush = {new Row(Str(150024, "Size"), {.least = 1, .standard = 60}),
            new Row(Str(150030, "Feathering"), {.standard = 50}),
            new Row(Str(150233, "Pressure"), {.least = 1, .standard = 100})};
        constexpr QStringView values[] = {u"Brush size", u"Brush feathering", u"Brush pressure"};
        for (size_t i = 0; i < m_brush.size(); ++i) { // as it was left
            Row* row = m_brush[i];
            m_group.Add(row);
            row->SetValue(GetDevelopKey().GetDWORD(values[i].toString(), uint32_t(row->GetValue())));
            connect(row, &Row::ValueChanged, this,
                [=](double value) { GetDevelopKey().SetDWORD(values[i].toString(), uint32_t(value)); });
        }
        m_pKeepsTo = MakeChoice();
        m_pKeepsTo->setAccessibleName(Str(219041, "Keep to"));
        m_pKeepsTo->setToolTip(Str(301110, "Paints only what looks like the place under the middle of the brush"));
        for (const auto& choice : GetKeepToChoices())
            m_pKeepsTo->addItem(choice.text, choice.value);
        m_group.AddRow(Str(219041, "Keep to"), {m_pKeepsTo});
        m_group.Add(m_pSensitivity = new Row(Str(28078, "Sensitivity"), {.least = 1, .standard = 30}));
        const auto enable = [this] { m_pSensitivity->setEnabled(m_pKeepsTo->currentIndex() > 0); };
        connect(m_pKeepsTo, &QComboBox::currentIndexChanged, this, enable);
        enable();
    } else if (m_kind == MaskKind::RadialGradient) {
        m_group.AddSliders({{Str(150030, "Feathering"), ShapeNumber(&Entry::Feathering)},
            {Str(150234, "Squareness"), ShapeNumber(&Entry::Squareness)}});
    }
    QToolButton* clear = IconButton(u"x-circle"_s, Str(26207, "Clear the mask"));
    connect(clear, &QToolButton::clicked, this,
        [this] { Change([](Entry& entry) { entry.Strokes.clear(); }, Str(26207, "Clear the mask")); });
    QWidget* invert = m_group.MakeButton(
        Str(150235, "Invert"), [this] { Change([this](Entry& entry) { Invert(entry); }, Str(150235, "Invert")); });
    QWidget* limit = m_group.MakeButton(Str(150236, "Limit…"), [this] { AskForLimits(); });
    m_group.AddRow({}, {nullptr, clear, invert, limit});
    for (QWidget* button : {static_cast<QWidget*>(clear), invert, limit})
        if (button != invert || m_kind != MaskKind::Brush) // an empty brush mask becomes the whole picture
            m_group.EnableIf(button, [this](const P& p) { return !EntryOf(p).Strokes.isEmpty(); });
}

// The gradient's text has them too.
DevelopNumber CLocalEditor::ShapeNumber(int CSelectiveAdjustmentSettings::*field) const
{
    return {NumberOf(field).get, [=, this](P& p, double value) {
                Entry& entry = EntryOf(p);
                entry.*field = int(value);
                if (CGradientInstructions gradient(true);
                    !entry.Strokes.isEmpty() && gradient.SetText(entry.Strokes.last())) {
                    gradient.Feathering = entry.Feathering;
                    gradient.Squareness = entry.Squareness;
                    entry.Strokes = {gradient.GetText()};
                }
            }};
}

void CLocalEditor::Invert(Entry& entry) const
{
    CAirbrushInstructions inversion;
    inversion.Invert = true;
    CGradientInstructions gradient(m_kind == MaskKind::RadialGradient);
    if (m_kind == MaskKind::Brush) {
        entry.Strokes << inversion.GetText();
    } else if (!entry.Strokes.isEmpty() && gradient.SetText(entry.Strokes.last())) {
        gradient.IsRadial ? void(gradient.Reverse = !gradient.Reverse)
                          : std::swap(gradient.Points[0], gradient.Points[1]);
        entry.Strokes = {gradient.GetText()};
    }
}

void CLocalEditor::AskForLimits()
{
    const P before = m_group.Params();
    CPixelTargetingPopupDlg dialog(
        &m_group, Str(150237, "Limit to tones or colours"), Str(150238, "Limit"), m_group.Preview().GetPixels());
    dialog.Controls().ApplySettings(GetEntry().Targeting);
    const auto take = [&] { m_group.Change([&](P& p) { EntryOf(p).Targeting = dialog.Controls().GetSettings(); }); };
    connect(&dialog.Controls(), &CPixelTargetingControls::SettingsChanged, &dialog, take);
    dialog.exec() == QDialog::Accepted ? take() : m_group.Session().Preview(before);
    m_group.Commit(Str(150238, "Limit"));
}

void CLocalEditor::AddTuning()
{
    enum Page { Basic, Colours, Curve };
    auto* pages
        = new CMirellMultiToggleButton({{Str(150239, "Basic")}, {Str(150240, "Colours")}, {Str(150038, "Curve")}});
    pages->SetCheckedIndex(Basic);
    connect(pages, &CMirellMultiToggleButton::Selected, &m_group, &CDevelopGroup::Refresh);
    const auto isOn = [pages](Page page) { return [=](const P&) { return pages->GetCheckedIndex() == page; }; };
    m_group.AddRow({}, {pages});

    m_group.BeginPart(isOn(Basic));
    m_group.AddSliders({
        {Str(150063, "Exposure"), NumberOf(&Entry::Exposure), -4, 4, {}, {}, 2},
        {Str(150064, "Fill light"), NumberOf(&Entry::FillLight, 0.01)},
        {Str(150065, "Contrast"), NumberOf(&Entry::Contrast), -100},
        {Str(150068, "Clarity"), NumberOf(&Entry::Clarity), -100},
    });
    m_group.BeginPart([=, this](const P& p) { return isOn(Basic)(p) && KeepsColours(m_group.Session()); });
    m_group.AddSliders({
        {Str(150066, "Saturation"), NumberOf(&Entry::Saturation), -100},
        {Str(150067, "Vibrance"), NumberOf(&Entry::Vibrance), -100},
        {Str(150136, "Temperature"), NumberOf(&Entry::Temp), -100, 100, {}, TrackGradient::BlueToYellow},
        {Str(150137, "Tint"), NumberOf(&Entry::Tint), -100, 100, {}, TrackGradient::GreenToMagenta},
        {Str(150121, "Toning"), NumberOf(&Entry::OverlaySaturation, 0.01)},
        {Str(150122, "Toning hue"), NumberOf(&Entry::OverlayHue, 0.01), 0, 100,
            [this](const P& p) { return EntryOf(p).OverlaySaturation != 0; }, TrackGradient::Hue},
    });
    m_group.BeginPart(isOn(Curve));
    AddCurve();
    m_group.BeginPart();
    AddLocalColourBands(
        m_group, isOn(Colours), [this](std::array<int, 8> CSelectiveAdjustmentSettings::*values, int band) {
            return DevelopNumber([=, this](auto& p) -> decltype(auto) { return (this->EntryOf(p).*values)[band]; });
        });
}

void CLocalEditor::AddCurve()
{
    QComboBox* channel = MakeChoice({Str(150037, "RGB"), Str(27622, "Red"), Str(27625, "Green"), Str(27627, "Blue")});
    channel->setAccessibleName(Str(150039, "Channel"));
    auto* curve = new CurveControl;
    curve->setAccessibleName(Str(150040, "Tone curve"));
    m_group.AddRow(Str(150039, "Channel"), {channel});
    m_group.Add(curve);
    m_group.Show([=, this](const P& p) {
        if (const CurveNodes& nodes = EntryOf(p).Curves[channel->currentIndex()]; nodes != curve->GetPoints())
            curve->SetPoints(nodes);
    });
    connect(channel, &QComboBox::activated, &m_group, &CDevelopGroup::Refresh);
    connect(curve, &CurveControl::CurveChanged, this,
        [=, this] { m_group.Change([&](P& p) { EntryOf(p).Curves[channel->currentIndex()] = curve->GetPoints(); }); });
    connect(curve, &CurveControl::EditEnded, this, [this] { m_group.Commit(Str(150038, "Curve")); });
}

// All groups show their masks in the same one, which is kept.
QWidget* CLocalEditor::MakeMaskColour()
{
    using Viewing = CDevelopPreview::Viewing;
    const QString value = u"Mask colour"_s;
    CDevelopPreview& preview = m_group.Preview();
    if (const QColor kept = QColor::fromString(GetDevelopKey().GetString(value, {})); kept.isValid())
        preview.Show(&Viewing::maskColour, kept);
    auto* button = new CMirellColorButton(Str(301111, "Colour of the mask"), preview.GetViewing().maskColour);
    m_group.Show([=, &preview](auto&) { button->SetColor(preview.GetViewing().maskColour); });
    connect(button, &CMirellColorButton::ColorChanged, &preview, [=, &preview](const QColor& colour) {
        preview.Show(&Viewing::maskColour, colour);
        GetDevelopKey().SetString(value, colour.name());
    });
    return button;
}

// Only while the tool is in use. One without values yet would show nothing else.
void CLocalEditor::ShowMask()
{
    using Shown = CDevelopPreview::ShownMask;
    CDevelopPreview& preview = m_group.Preview();
    m_pShowMask->setEnabled(m_pTool->isChecked());
    const Shown own{m_kind, m_family, m_pointedAt >= 0 ? m_pointedAt : m_pChoice->currentIndex()};
    const std::optional<Shown> now = preview.GetViewing().mask;
    if (m_pointedAt >= 0 || (m_pTool->isChecked() && (m_pShowMask->isChecked() || !GetEntry().HasAdjustment())))
        preview.Show(&CDevelopPreview::Viewing::mask, std::optional(own));
    else if (now && now->kind == m_kind && now->family == m_family)
        preview.Show(&CDevelopPreview::Viewing::mask, std::optional<Shown>());
}

void CLocalEditor::PointAt(int index)
{
    const auto& entries = m_group.Params().GetSelectiveGroup(m_kind, m_family).Entries;
    const bool hasMask = index >= 0 && entries[index].Active && !entries[index].Strokes.isEmpty();
    m_pointedAt = hasMask ? index : -1;
    ShowMask();
}

bool CLocalEditor::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == m_pChoice && event->type() == QEvent::Enter) {
        PointAt(m_pChoice->currentIndex());
    } else if (event->type() == (watched == m_pChoice ? QEvent::Leave : QEvent::Hide)) {
        PointAt(-1);
        for (QWidget* owner = m_group.Preview().GetToolButton(); owner; owner = owner->parentWidget())
            if (auto* group = qobject_cast<CDevelopGroup*>(owner))
                group->Refresh(); // the mask of the tool in use may be another group's
    }
    return false;
}

} // namespace

void FillLocalGroup(CDevelopGroup& group, MaskKind kind, AdjustmentFamily family)
{
    new CLocalEditor(group, kind, family);
}

} // namespace orv
