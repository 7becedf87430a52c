// The tone curves with their levels, and the curve that stands for the camera's own rendering of a RAW file.
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/UIControls/CHistogramMarker.h"
#include "Common/UIControls/CurveControl.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"

#include <QComboBox>
#include <QLineEdit>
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

using Marker = CHistogramMarker::Marker;

QString NameOf(Marker level)
{
    return level == Marker::Black ? Str(301092, "Black point")
        : level == Marker::White  ? Str(301094, "White point")
                                  : Str(301093, "Gamma");
}

// The ends of the curve are its black and white point.
void SetLevel(DevelopCurve& curve, Marker level, double value)
{
    CurveNodes& nodes = curve.Nodes;
    if (nodes.size() < 2)
        nodes = DevelopCurve().Nodes;
    if (level == Marker::Midtone) {
        curve.Gamma = std::round(value * 100) / 100;
    } else if (level == Marker::Black) {
        nodes.front().setX(std::max(std::min(value / 255, nodes[1].x() - 1 / 255.0), 0.0));
        curve.BlackPoint = qRound(nodes.front().x() * 255);
    } else {
        nodes.back().setX(std::min(std::max(value / 255, nodes[nodes.size() - 2].x() + 1 / 255.0), 1.0));
        curve.WhitePoint = qRound(nodes.back().x() * 255);
    }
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
    void AddLevels();
    void CommitLevel(Marker level);
    void SetLevelsAutomatically(std::initializer_list<Marker> levels);
    void ResetLevel(Marker level);
    bool eventFilter(QObject* watched, QEvent* event) override;
    void OnPointer(const DragToolEvent& event);

    CDevelopGroup& m_group;
    QComboBox* const m_pSet = MakeChoice({Str(150035, "Tones"), Str(150036, "Camera")});
    QComboBox* const m_pChannel
        = MakeChoice({Str(150037, "RGB"), Str(27622, "Red"), Str(27625, "Green"), Str(27627, "Blue")});
    CurveControl* const m_pCurve = new CurveControl;
    CHistogramMarker* const m_pLevels = new CHistogramMarker;
    // The same, to be typed. A double click finds the black or the white point alone, the right button resets one.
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
    AddLevels();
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
    connect(m_pCurve, &CurveControl::EditEnded, this, &CCurvesEditor::Commit);
    ShowHistogram();
}

void CCurvesEditor::AddLevels()
{
    m_group.BeginPart([this](auto&) { return !IsCamera(); });
    m_group.Add(m_pLevels);
    m_group.AddRow(Str(150041, "Levels"), {m_pBlack, m_pGamma, m_pWhite});
    m_group.AddRow({}, {nullptr, m_group.MakeButton(Str(150043, "Auto levels"), [this] {
                            SetLevelsAutomatically({Marker::Black, Marker::White});
                        })});
    connect(m_pLevels, &CHistogramMarker::MarkerMoved, this, [this](Marker level) {
        Change([&](DevelopCurve& curve) {
            SetLevel(curve, level, level == Marker::Midtone ? m_pLevels->GetGamma() : m_pLevels->GetMarker(level));
        });
    });
    connect(m_pLevels, &CHistogramMarker::EditEnded, this, &CCurvesEditor::Commit);
    connect(
        m_pLevels, &CHistogramMarker::DoubleClicked, this, [this](Marker level) { SetLevelsAutomatically({level}); });
    connect(m_pLevels, &CHistogramMarker::MenuRequested, this, &CCurvesEditor::ResetLevel);

    for (const auto& [edit, level] :
        {std::pair(m_pBlack, Marker::Black), {m_pGamma, Marker::Midtone}, {m_pWhite, Marker::White}}) {
        const QString name = NameOf(level);
        edit->setAccessibleName(name);
        edit->setToolTip(level == Marker::Midtone ? name : Str(150259, "%1: a double click finds it").arg(name));
        edit->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(edit, &QWidget::customContextMenuRequested, this, [this, level = level] { ResetLevel(level); });
        edit->findChild<QLineEdit*>()->installEventFilter(this);
        connect(edit, &CMirellNumericEdit::ValueChanged, this, [this, level = level](double value) {
            Change([=](DevelopCurve& curve) { SetLevel(curve, level, value); });
        });
        connect(edit, &QAbstractSpinBox::editingFinished, this, [this, level = level] {
            if (!m_group.Session().IsSettled())
                CommitLevel(level);
        });
    }
}

bool CCurvesEditor::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::MouseButtonDblClick)
        return false;
    SetLevelsAutomatically({watched->parent() == m_pBlack ? Marker::Black
            : watched->parent() == m_pWhite               ? Marker::White
                                                          : Marker::Midtone});
    static_cast<QLineEdit*>(watched)->selectAll();
    return true;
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

void CCurvesEditor::CommitLevel(Marker level)
{
    m_group.Commit(m_pChannel->itemText(Channel()) + u' ' + NameOf(level));
}

void CCurvesEditor::SetLevelsAutomatically(std::initializer_list<Marker> levels)
{
    const ImageHistogram& histogram = m_group.Preview().GetStatistics().beforeCurves;
    const auto isEnd = [](Marker level) { return level == Marker::Black || level == Marker::White; };
    if (!histogram.HasData() || std::ranges::none_of(levels, isEnd))
        return;
    int black = 255, white = 0;
    for (const ImageHistogram::Channel channel : Channels)
        if (Channel() == 0 || channel == Channels[Channel()]) {
            black = std::min(black, FindEnd(histogram, channel, false));
            white = std::max(white, FindEnd(histogram, channel, true));
        }
    if (white - black < 2)
        return;
    Change([&](DevelopCurve& curve) {
        for (const Marker level : levels)
            if (isEnd(level))
                SetLevel(curve, level, level == Marker::Black ? black : white);
    });
    m_group.Commit(Str(150043, "Auto levels"));
}

void CCurvesEditor::ResetLevel(Marker level)
{
    if (level == Marker::None)
        return;
    Change([level](DevelopCurve& curve) {
        SetLevel(curve, level, level == Marker::Black ? 0 : level == Marker::White ? 255 : 1);
    });
    CommitLevel(level);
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
