// Mending spots and red eyes. Both are kept in parts of the undeveloped picture, so they stay where they are when it is
// turned or cropped.
#include "Common/PImage/Drawing/BrushKind.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"
#include "Common/ZozuDez/Develop/Groups/MaskTools.h"
#include "Common/ZozuDez/Tools/View/CDMMultiRedEyeTool.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QPainter>
#include <QPainterPath>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using P = CDevelopParams;

constexpr BrushKind StrokeKinds[] = {BrushKind::DevelopHeal, BrushKind::DevelopClone, BrushKind::DevelopBlendedClone};

QPointF ToSourceParts(const CDevelopGeometryMapper& mapper, QPointF shown)
{
    const QPointF source = mapper.MapToSource(shown);
    return {source.x() / mapper.GetSourceSize().width(), source.y() / mapper.GetSourceSize().height()};
}

struct RepairBrush {
    QComboBox* kind;
    CMirellSpinControlAndSlider *size, *feathering;

    // What is blended in has no edge to soften.
    [[nodiscard]] bool HasSoftEdge() const
    {
        return StrokeKinds[kind->currentIndex()] != BrushKind::DevelopBlendedClone;
    }
};

// The source is chosen with the right button or with Ctrl; it keeps its distance from the brush from the first stroke.
class CRepairStrokeTool final : public CEditViewTool {
public:
    CRepairStrokeTool(CDevelopGroup& group, RepairBrush brush)
        : m_group(group)
        , m_brush(brush)
    {
    }

    bool OnRButtonDown(const ToolMouse& mouse) override
    {
        m_source = mouse.image;
        m_anchor.reset();
        Redraw();
        return true;
    }
    bool OnRButtonUp(const ToolMouse&) override { return true; }

    bool OnLButtonDown(const ToolMouse& mouse) override
    {
        if (mouse.HasControl())
            return OnRButtonDown(mouse);
        if (!m_source) {
            m_group.Preview().ShowMessage(Str(150021, "First right-click on the place to take from"));
            return true;
        }
        m_anchor = m_anchor.value_or(mouse.image);
        m_line = {mouse.image};
        Redraw();
        return true;
    }

    bool OnMouseMove(const ToolMouse& mouse) override
    {
        m_pointer = mouse.image;
        if (!m_line.isEmpty() && QLineF(m_line.last(), mouse.image).length() >= Diameter() / 8)
            m_line << mouse.image;
        Redraw();
        return true;
    }

    bool OnLButtonUp(const ToolMouse&) override
    {
        if (m_line.isEmpty())
            return true;
        const CDevelopGeometryMapper mapper = m_group.Preview().GetMapper();
        CRepairToolInstructions stroke;
        stroke.ToolNumber = int(StrokeKinds[m_brush.kind->currentIndex()]);
        stroke.Size = float(Diameter() / (mapper.GetSourceSize().width() + mapper.GetSourceSize().height()));
        stroke.Feather = m_brush.HasSoftEdge() ? float(m_brush.feathering->GetValue() / 200) : 0;
        stroke.AnchorPoint = ToSourceParts(mapper, m_line.first());
        stroke.SourcePoint = ToSourceParts(mapper, m_line.first() + *m_source - *m_anchor);
        for (const QPointF point : std::exchange(m_line, {}))
            stroke.Points.push_back(ToSourceParts(mapper, point));
        m_group.Change([&](P& p) { p.CloneHeal.Strokes << stroke.GetText(); }, m_brush.kind->currentText());
        Redraw();
        return true;
    }

    bool OnMouseWheel(const ToolMouse& mouse, int delta) override
    {
        if (mouse.HasShift() && !m_brush.HasSoftEdge())
            return true;
        Redraw();
        return m_wheel.Turn(mouse, delta, *m_brush.size, *m_brush.feathering);
    }

    void OnKillFocus() override { m_line.clear(); }
    void OnMouseLeave() override
    {
        m_pointer.reset();
        Redraw();
    }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse&) const override { return Qt::CrossCursor; }

    void Draw(QPainter& painter) override
    {
        const QTransform toView = GetView()->GetViewTransform();
        const double radius = Diameter() * GetView()->GetViewScale() / 2;
        if (!m_line.isEmpty()) {
            painter.setPen(QPen(QColor(255, 255, 255, 96), 2 * radius, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
            m_line.size() > 1 ? painter.drawPolyline(toView.map(m_line))
                              : painter.drawPoint(toView.map(m_line.first()));
        }
        const auto circle = [&](QPointF centre, Qt::PenStyle style) {
            QPainterPath path;
            path.addEllipse(toView.map(centre), radius, radius);
            DrawContrastPath(painter, path, style);
        };
        if (m_pointer)
            circle(*m_pointer, Qt::SolidLine);
        if (m_source && (!m_anchor || m_pointer))
            circle(m_anchor ? *m_pointer + *m_source - *m_anchor : *m_source, Qt::DashLine);
    }

private:
    [[nodiscard]] double Diameter() const
    {
        return GetBrushDiameter(m_brush.size->GetValue(), m_group.Session().GetPicture().source->GetSize());
    }

    CDevelopGroup& m_group;
    const RepairBrush m_brush;
    CBrushWheel m_wheel;
    std::optional<QPointF> m_source, m_anchor, m_pointer;
    QPolygonF m_line;
};

class CRedEyeEditor final : public QObject {
public:
    explicit CRedEyeEditor(CDevelopGroup& group)
        : QObject(&group)
        , m_group(group)
    {
        const QString marksValue = u"ShowRedEyeOutline"_s;
        m_pShowsMarks->setChecked(GetDevelopKey().GetDWORD(marksValue, 1));
        connect(m_pShowsMarks, &QCheckBox::toggled, this, [this, marksValue](bool isOn) {
            GetDevelopKey().SetDWORD(marksValue, isOn);
            if (m_pTool)
                m_pTool->SetMarksVisible(isOn);
        });
        group.AddRow({},
            {group.MakeToolButton(
                 u"eye"_s, Str(150022, "Click on each red eye; Del takes a mark away"), [this] { return MakeTool(); },
                 Str(150023, "Mark eyes")),
                nullptr, m_pShowsMarks});
        group.Show([this](const P& p) { ShowMarks(p); });
        const auto hasEye = [this](const P& p) { return Has(p); };
        group.AddSliders({
            {Str(150024, "Size"), NumberOf(&Eye::Size, LargestSize / 100), 1, 100, hasEye},
            {Str(150025, "Darkening"), NumberOf(&Eye::Darkening, 0.01), 0, 100, hasEye},
        });
    }

private:
    using Eye = CDevelopRedEyeParams::Eye;
    static constexpr double LargestSize = 0.04;
    static constexpr Eye UsualEye{{}, LargestSize / 4, 0.2};

    [[nodiscard]] bool Has(const P& params) const { return size_t(m_selected) < params.RedEye.Eyes.size(); }

    DevelopNumber NumberOf(double Eye::*field, double unit)
    {
        return {[=, this](const P& p) { return (Has(p) ? p.RedEye.Eyes[m_selected] : UsualEye).*field / unit; },
            [=, this](P& p, double value) {
                if (Has(p))
                    p.RedEye.Eyes[m_selected].*field = value * unit;
            }};
    }

    [[nodiscard]] QPointF ToSource(QPointF parts) const
    {
        const CDevelopGeometryMapper mapper = m_group.Preview().GetMapper();
        const QSize size = mapper.GetOutputSize();
        return ToSourceParts(mapper, {parts.x() * size.width(), parts.y() * size.height()});
    }

    void ShowMarks(const P& params)
    {
        if (!Has(params))
            m_selected = int(params.RedEye.Eyes.size()) - 1;
        if (!m_pTool || !m_group.Session().IsOpen())
            return;
        const CDevelopGeometryMapper mapper = m_group.Preview().GetMapper();
        const QSizeF size = mapper.GetOutputSize();
        std::vector<QRectF> marks;
        for (const Eye& eye : params.RedEye.Eyes)
            marks.push_back(QTransform::fromScale(1 / size.width(), 1 / size.height()).mapRect(mapper.EyeRect(eye)));
        if (marks.size() != m_pTool->GetMarkRects().size())
            m_pTool->SetMarkRects(marks);
        for (int i = 0; i < int(marks.size()); ++i) // without ending a drag
            m_pTool->SetMarkRect(marks[i], i);
        m_pTool->SelectMark(m_selected);
    }

    std::unique_ptr<CEditViewTool> MakeTool()
    {
        using Tool = CDMMultiRedEyeTool;
        auto tool = std::make_unique<Tool>();
        m_pTool = tool.get();
        m_pTool->SetMarksVisible(m_pShowsMarks->isChecked());
        connect(m_pTool, &Tool::MarkAdded, this, [this](int index, QPointF centre) {
            Eye eye = Has(m_group.Params()) ? m_group.Params().RedEye.Eyes[m_selected] : UsualEye;
            eye.Position = ToSource(centre);
            m_selected = index;
            m_group.Change([&](P& p) { p.RedEye.Eyes.push_back(eye); }, Str(150023, "Mark eyes"));
        });
        connect(m_pTool, &Tool::MarkSelected, this, [this](int index) {
            m_selected = index;
            m_group.Refresh();
        });
        connect(m_pTool, &Tool::MarkMoved, this, [this](int index, QPointF centre) {
            m_group.Change([&](P& p) { p.RedEye.Eyes.at(size_t(index)).Position = ToSource(centre); });
        });
        connect(m_pTool, &Tool::DragEnded, this, [this] { m_group.Commit(Str(150217, "Move")); });
        connect(m_pTool, &Tool::WheelTurned, this, [this](int delta) {
            const DevelopNumber size = NumberOf(&Eye::Size, LargestSize / 100);
            const double steps = delta / 40.0; // three for a notch
            m_group.Change([&](P& p) { size.set(p, std::clamp(size.get(p) + steps, 1.0, 100.0)); });
            m_group.Commit(Str(150024, "Size"), CDevelopSession::Merge::WithSameName);
        });
        connect(m_pTool, &Tool::MarkDeleted, this, [this](int index) {
            m_group.Change([=](P& p) { p.RedEye.Eyes.erase(p.RedEye.Eyes.begin() + index); }, Str(150026, "Delete"));
        });
        return tool;
    }

    CDevelopGroup& m_group;
    QCheckBox* const m_pShowsMarks = new QCheckBox(Str(150261, "Show marks"));
    QPointer<CDMMultiRedEyeTool> m_pTool;
    int m_selected = -1;
};

} // namespace

void FillHealing(CDevelopGroup& group)
{
    const RepairBrush brush{MakeChoice({Str(150027, "Heal"), Str(150028, "Clone"), Str(150029, "Blended clone")}),
        new CMirellSpinControlAndSlider(Str(150024, "Size"), {.least = 1, .standard = 40}),
        new CMirellSpinControlAndSlider(Str(150030, "Feathering"), {.standard = 25})};
    brush.kind->setAccessibleName(Str(150031, "Method"));
    QToolButton* paint = group.MakeToolButton(
        u"bandaid"_s, Str(150032, "Paint over what should go"),
        [&group, brush] { return std::make_unique<CRepairStrokeTool>(group, brush); }, Str(150033, "Repair brush"));
    group.AddRow({}, {paint, nullptr});
    group.AddRow(Str(150031, "Method"), {brush.kind});
    group.Add(brush.size);
    group.Add(brush.feathering);
    group.ShowIf(brush.feathering, [brush](const P&) { return brush.HasSoftEdge(); });
    QObject::connect(brush.kind, &QComboBox::activated, &group, &CDevelopGroup::Refresh);
    group.AddRow({}, {Note(Str(150034, "Right-click on a good place, then paint over the flaw."))});
}

void FillRedEyes(CDevelopGroup& group)
{
    new CRedEyeEditor(group);
}

} // namespace orv
