// The tone curves with their levels, and the curve that stands for the camera's own rendering of a RAW file.
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/UIControls/CHistogramMarker.h"
#include "Common/UIControls/CurveControl.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"

#include <QComboBox>
#include <QToolButton>

namespace orv {

namespace {

using P = CDevelopParams;

constexpr ImageHistogram::Channel Channels[]
    = {ImageHistogram::Luminance, ImageHistogram::Red, ImageHistogram::Green, ImageHistogram::Blue};

// The first tone from one end at which a ten-thousandth of the pixels is passed.
int FindEnd(const ImageHistogram& histogram, ImageHistogram::Channel channel, bool isWhite)
{
    uint64_t passed = 0;
    for (int step = 0; step < 255; ++step) {
        const int tone = isWhite ? 255 - step : step;
        if ((passed += histogram.Get(channel)[tone]) * 10000 > histogram.GetTotal())
            return tone;
    }
    return isWhite ? 255 : 0;
}

// The ends of the curve are its black and white point.
void SetEnds(DevelopCurve& curve, int black, int white)
{
    CurveNodes& nodes = curve.Nodes;
    if (nodes.size() < 2)
        nodes = DevelopCurve().Nodes;
    nodes.front().setX(std::max(std::min(black / 255.0, nodes[1].x() - 1 / 255.0), 0.0));
    nodes.back().setX(std::min(std::max(white / 255.0, nodes[nodes.size() - 2].x() + 1 / 255.0), 1.0));
    curve.BlackPoint = qRound(nodes.front().x() * 255);
    curve.WhitePoint = qRound(nodes.back().x() * 255);
}

class CCurvesEditor final : public QObject {
public:
    explicit CCurvesEditor(CDevelopGroup& group);

private:
    [[nodiscard]] bool IsCamera() const { return m_group.Session().IsRaw() && m_pSet->currentIndex() == 1; }
    [[nodiscard]] int Channel() const { return m_group.Session().IsGrey() ? 0 : m_pChannel->currentIndex(); }
    [[nodiscard]] DevelopCurveSet GetCurves() const;
    void Change(const std::function<void(DevelopCurve&)>& edit);
    void Commit() { m_group.Commit(m_pChannel->itemText(Channel())); }
    void Show();
    void ShowHistogram();
    void SetLevelsAutomatically();
    void OnPointer(const DragToolEvent& event);

    CDevelopGroup& m_group;
    QComboBox* const m_pSet = MakeChoice({Str(150035, "Tones"), Str(150036, "Camera")});
    QComboBox* const m_pChannel
        = MakeChoice({Str(150037, "RGB"), Str(27622, "Red"), Str(27625, "Green"), Str(27627, "Blue")});
    CurveControl* const m_pCurve = new CurveControl;
    CHistogramMarker* const m_pLevels = new CHistogramMarker;
    // The same, to be typed.
    CMirellNumericEdit* const m_pBlack = new CMirellNumericEdit({.greatest = 253, .wholeDigits = 3});
    CMirellNumericEdit* const m_pGamma = new CMirellNumericEdit(
        {.least = 0.1, .greatest = 10, .value = 1, .decimals = 2, .step = 0.05, .wholeDigits = 2});
    CMirellNumericEdit* const m_pWhite
        = new CMirellNumericEdit({.least = 2, .greatest = 255, .value = 255, .wholeDigits = 3});
    std::optional<double> m_draggedTo; // on the picture
};

CCurvesEditor::CCurvesEditor(CDevelopGroup& group)
    : QObject(&group)
    , m_group(group)
{
    m_pSet->setAccessibleName(Str(150038, "Curve"));
    m_pChannel->setAccessibleName(Str(150039, "Channel"));
    m_pCurve->setAccessibleName(Str(150040, "Tone curve"));
    m_pLevels->setAccessibleName(Str(150041, "Levels"));
    group.ShowIf(group.AddRow(Str(150038, "Curve"), {m_pSet}), [&group](auto&) { return group.Session().IsRaw(); });
    group.AddRow(Str(150039, "Channel"),
        {m_pChannel,
            group.MakeDragButton(Str(150042, "Drag a tone of the picture up or down"),
                [this](const DragToolEvent& event) { OnPointer(event); })});
    group.EnableIf(m_pChannel, [&group](auto&) { return !group.Session().IsGrey(); });
    group.Add(m_pCurve);
    group.BeginPart([this](auto&) { return !IsCamera(); });
    group.Add(m_pLevels);
    group.AddRow(Str(150041, "Levels"), {m_pBlack, m_pGamma, m_pWhite});
    group.AddRow(
        {}, {nullptr, group.MakeButton(Str(150043, "Automatic levels"), [this] { SetLevelsAutomatically(); })});
    group.Show([this](auto&) { Show(); });

    for (QComboBox* choice : {m_pSet, m_pChannel})
        connect(choice, &QComboBox::activated, this, [this] {
            m_group.Refresh();
            ShowHistogram();
        });
    connect(&group.Preview(), &CDevelopPreview::Measured, this, &CCurvesEditor::ShowHistogram);
    connect(m_pCurve, &CurveControl::CurveChanged, this, [this] {
        Change([this](DevelopCurve& curve) {
            curve.Nodes = m_pCurve->GetPoints();
            if (Channel() == 0 && !IsCamera()) {
                curve.BlackPoint = qRound(curve.Nodes.front().x() * 255);
                curve.WhitePoint = qRound(curve.Nodes.back().x() * 255);
            }
        });
    });
    connect(m_pLevels, &CHistogramMarker::MarkerMoved, this, [this](CHistogramMarker::Marker marker) {
        Change([&](DevelopCurve& curve) {
            if (marker == CHistogramMarker::Midtone)
                curve.Gamma = std::round(m_pLevels->GetGamma() * 100) / 100;
            else
                SetEnds(curve, m_pLevels->GetMarker(CHistogramMarker::Black),
                    m_pLevels->GetMarker(CHistogramMarker::White));
        });
    });
    for (const auto& [edit, name] : {std::pair(m_pBlack, Str(301092, "Black point")), {m_pGamma, Str(301093, "Gamma")},
             {m_pWhite, Str(301094, "White point")}}) {
        edit->setAccessibleName(name);
        edit->setToolTip(name);
        connect(edit, &CMirellNumericEdit::ValueChanged, this, [this] {
            Change([this](DevelopCurve& curve) {
                curve.Gamma = m_pGamma->GetValue();
                SetEnds(curve, m_pBlack->GetInt(), m_pWhite->GetInt());
            });
        });
        connect(edit, &QAbstractSpinBox::editingFinished, this, [this, name] {
            if (!m_group.Session().IsSettled())
                m_group.Commit(m_pChannel->itemText(Channel()) + u' ' + name);
        });
    }
    connect(m_pCurve, &CurveControl::EditEnded, this, &CCurvesEditor::Commit);
    connect(m_pLevels, &CHistogramMarker::EditEnded, this, &CCurvesEditor::Commit);
    ShowHistogram();
}

DevelopCurveSet CCurvesEditor::GetCurves() const
{
    if (!IsCamera())
        return m_group.Params().ToneCurves.Curves;
    const CDevelopToneCurveParams& own = m_group.Params().BrightnessContrastCurves;
    if (own.Active && std::ranges::none_of(own.Curves, [](const DevelopCurve& curve) { return curve.Nodes.empty(); }))
        return own.Curves;
    return m_group.Session().GetPicture().raw->cameraCurves.value_or(DevelopCurveSet());
}

void CCurvesEditor::Change(const std::function<void(DevelopCurve&)>& edit)
{
    DevelopCurveSet curves = GetCurves();
    edit(curves[Channel()]);
    m_group.Change([&](P& p) {
        CDevelopToneCurveParams& set = IsCamera() ? p.BrightnessContrastCurves : p.ToneCurves;
        set.Active = true;
        set.Curves = curves;
    });
}

void CCurvesEditor::Show()
{
    const DevelopCurve curve = GetCurves()[Channel()];
    if (m_pCurve->GetPoints() != curve.Nodes)
        m_pCurve->SetPoints(curve.Nodes);
    m_pCurve->SetGamma(curve.Gamma == 1 ? std::nullopt : std::optional(curve.Gamma));
    for (const auto& [edit, value] :
        {std::pair(m_pBlack, double(curve.BlackPoint)), {m_pGamma, curve.Gamma}, {m_pWhite, double(curve.WhitePoint)}})
        if (!edit->hasFocus() || m_group.Session().IsSettled())
            edit->SetValue(value);
    if (m_group.Session().IsSettled() || !m_pLevels->underMouse())
        m_pLevels->SetLevels(curve.BlackPoint, curve.WhitePoint, curve.Gamma);
    m_group.Preview().Show(&CDevelopPreview::Viewing::showsCameraTones, IsCamera());
}

void CCurvesEditor::ShowHistogram()
{
    m_pCurve->SetHistogram(m_group.Preview().GetStatistics().beforeCurves, Channels[Channel()]);
}

void CCurvesEditor::SetLevelsAutomatically()
{
    const ImageHistogram& histogram = m_group.Preview().GetStatistics().beforeCurves;
    if (!histogram.HasData())
        return;
    int black = 255, white = 0;
    for (const ImageHistogram::Channel channel : Channels)
        if (Channel() == 0 || channel == Channels[Channel()]) {
            black = std::min(black, FindEnd(histogram, channel, false));
            white = std::max(white, FindEnd(histogram, channel, true));
        }
    if (white - black < 2)
        return;
    Change([=](DevelopCurve& curve) { SetEnds(curve, black, white); });
    m_group.Commit(Str(150043, "Automatic levels"));
}

void CCurvesEditor::OnPointer(const DragToolEvent& event)
{
    constexpr double WholeHeight = 400; // of the hand's way
    const QColor colour = m_group.Preview().GetColourAt(
        event.kind == DragToolEvent::DragStarted ? event.startRelative : event.currentRelative);
    const std::optional<double> level = colour.isValid() ? std::optional(qGray(colour.rgb()) / 255.0) : std::nullopt;
    if (event.kind == DragToolEvent::DragStarted && level) {
        m_pCurve->BeginLevelDrag(*level);
        m_draggedTo = event.start.y();
    } else if (event.kind == DragToolEvent::DragMoved && m_draggedTo) {
        m_pCurve->DragLevel((*std::exchange(m_draggedTo, event.current.y()) - event.current.y()) / WholeHeight);
    } else if (event.kind == DragToolEvent::DragEnded && std::exchange(m_draggedTo, {})) {
        m_pCurve->EndLevelDrag();
    } else if (event.kind == DragToolEvent::Hovered && !m_draggedTo) {
        m_pCurve->HighlightLevel(level);
    }
}

} // namespace

void FillToneCurves(CDevelopGroup& group)
{
    new CCurvesEditor(group);
}

} // namespace orv
