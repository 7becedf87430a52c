#include "Common/ZozuDez/Develop/Groups/MaskTools.h"

#include "Common/PImage/Drawing/BrushKind.h"
#include "Common/PImage/Drawing/ShapeInstructions.h"
#include "Common/ZozuDez/Develop/CDevelopPreview.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QWheelEvent>

namespace orv {

namespace {

// Both work in pixels of the undeveloped picture.
class CMaskTool : public CEditViewTool {
public:
    CMaskTool(CDevelopPreview& preview, IMaskTarget& target)
        : m_preview(preview)
        , m_target(target)
    {
        connect(&preview.Session(), &CDevelopSession::Changed, this, [this] { Redraw(); });
    }

    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse&) const override { return Qt::CrossCursor; }
    bool OnLButtonUp(const ToolMouse&) override
    {
        OnKillFocus();
        return true;
    }
    void OnKillFocus() override
    {
        if (std::exchange(m_isPressed, false))
            m_target.EndStroke();
    }

protected:
    [[nodiscard]] QSize Picture() const { return m_preview.GetMapper().GetSourceSize(); }
    [[nodiscard]] QTransform FromParts() const { return QTransform::fromScale(Picture().width(), Picture().height()); }
    [[nodiscard]] QPointF PlaceOf(const ToolMouse& mouse) const
    {
        return m_preview.GetMapper().MapToSource(mouse.image);
    }

    CDevelopPreview& m_preview;
    IMaskTarget& m_target;
    bool m_isPressed = false;
};

// The right button and Ctrl erase.
class CMaskBrushTool final : public CMaskTool {
public:
    using CMaskTool::CMaskTool;

    bool OnLButtonDown(const ToolMouse& mouse) override
    {
        const IMaskTarget::Brush brush = m_target.GetBrush();
        const uint8_t level = mouse.HasControl() || mouse.buttons & Qt::RightButton ? 0 : 255;
        m_stroke = {};
        m_stroke.ToolNumber = int(BrushKind::Mask);
        m_stroke.Colour = MakeColorRef(level, level, level);
        m_stroke.Size = float(GetBrushDiameter(brush.size, Picture()) / (Picture().width() + Picture().height()));
        m_stroke.Feather = float(brush.feathering / 100);
        m_stroke.Opacity = int(brush.flow);
        m_stroke.Mode = mouse.HasShift() ? CAirbrushInstructions::s_plainMode : brush.mode;
        m_stroke.Rate = int(brush.sensitivity);
        m_earlier = m_target.GetEntry().Strokes;
        m_isPressed = true;
        AddDab(PlaceOf(mouse));
        m_target.SetStrokes(m_earlier + QStringList{m_stroke.GetText()});
        return true;
    }
    bool OnRButtonDown(const ToolMouse& mouse) override { return OnLButtonDown(mouse); }
    bool OnRButtonUp(const ToolMouse& mouse) override { return OnLButtonUp(mouse); }

    bool OnMouseMove(const ToolMouse& mouse) override
    {
        m_pointer = mouse.view;
        Redraw();
        const double spacing = std::max(m_stroke.GetDiameter(Picture()) / 5.0, 1.0);
        QLineF way(m_last, PlaceOf(mouse));
        if (!m_isPressed || way.length() < spacing)
            return true;
        for (; way.length() >= spacing; way.setP1(m_last))
            AddDab(way.pointAt(spacing / way.length()));
        m_target.SetStrokes(m_earlier + QStringList{m_stroke.GetText()});
        return true;
    }

    bool OnMouseWheel(const ToolMouse& mouse, int delta) override
    {
        Redraw();
        return m_target.TurnWheel(mouse, delta);
    }

    void OnMouseLeave() override
    {
        m_pointer.reset();
        Redraw();
    }

    void Draw(QPainter& painter) override
    {
        const double diameter = GetBrushDiameter(m_target.GetBrush().size, Picture());
        if (m_pointer)
            DrawBrushCursor(painter, {.size = diameter, .softEdge = diameter * m_target.GetBrush().feathering / 100},
                *m_pointer, GetView()->GetViewScale(), false);
    }

private:
    void AddDab(QPointF place) { m_stroke.Points.push_back(FromParts().inverted().map(m_last = place)); }

    CAirbrushInstructions m_stroke;
    QStringList m_earlier;
    QPointF m_last;
    std::optional<QPointF> m_pointer;
};

// A drag beside its handles draws it anew.
class CMaskGradientTool final : public CMaskTool {
public:
    CMaskGradientTool(CDevelopPreview& preview, IMaskTarget& target, bool isRadial)
        : CMaskTool(preview, target)
        , m_isRadial(isRadial)
    {
    }

    bool OnLButtonDown(const ToolMouse& mouse) override
    {
        const std::optional<CGradientInstructions> gradient = Read();
        m_handle = gradient ? HitTestGradientHandles(Shown(*gradient), GetView()->GetViewTransform(), mouse.view)
                            : GradientHandle::None;
        m_gradient = gradient.value_or(CGradientInstructions(m_isRadial));
        if (!gradient) {
            m_gradient.Reverse = m_isRadial;
            m_gradient.Feathering = m_target.GetEntry().Feathering;
            m_gradient.Squareness = m_target.GetEntry().Squareness;
        }
        m_pressed = PlaceOf(mouse);
        m_pressedInView = mouse.view;
        return m_isPressed = true;
    }

    bool OnMouseMove(const ToolMouse& mouse) override
    {
        constexpr int Tremble = 4;
        if (!m_isPressed || (mouse.view - m_pressedInView).manhattanLength() < Tremble)
            return m_isPressed;
        QLineF axis = FromParts().map(QLineF(m_gradient.Points[0], m_gradient.Points[1]));
        double breadth = FromParts().map(QLineF(m_gradient.Points[2], m_gradient.Points[3])).length();
        Drag(axis, breadth, PlaceOf(mouse));
        if (axis.length() < 1)
            return true;
        const QPointF across = QPointF(axis.dy(), -axis.dx()) * std::max(breadth, 2.0) / axis.length() / 2;
        CGradientInstructions gradient = m_gradient;
        gradient.Points = {axis.p1(), axis.p2(), axis.center() + across, axis.center() - across};
        for (QPointF& point : gradient.Points)
            point = FromParts().inverted().map(point);
        m_target.SetStrokes({gradient.GetText()});
        return true;
    }

    void Draw(QPainter& painter) override
    {
        if (const std::optional<CGradientInstructions> gradient = Read())
            DrawGradientCursor(painter, Shown(*gradient), GetView()->GetViewTransform(),
                m_isPressed ? m_handle : GradientHandle::None);
    }

private:
    [[nodiscard]] std::optional<CGradientInstructions> Read() const
    {
        const QStringList& strokes = m_target.GetEntry().Strokes;
        CGradientInstructions gradient(m_isRadial);
        return !strokes.isEmpty() && gradient.SetText(strokes.last()) ? std::optional(gradient) : std::nullopt;
    }

    [[nodiscard]] GradientCursor Shown(const CGradientInstructions& gradient) const
    {
        const CDevelopGeometryMapper mapper = m_preview.GetMapper();
        const auto at
            = [&, scale = FromParts()](int index) { return mapper.MapToOutput(scale.map(gradient.Points[index])); };
        return {at(0), at(1), at(2), at(3), m_isRadial, gradient.Squareness};
    }

    void Drag(QLineF& axis, double& breadth, QPointF to) const
    {
        const QPointF centre = axis.center(), way = to - m_pressed;
        switch (m_handle) {
        case GradientHandle::None:
            axis = m_isRadial ? QLineF(m_pressed - QPointF(way.x(), 0), m_pressed + QPointF(way.x(), 0))
                              : QLineF(m_pressed, to);
            breadth = 2 * std::abs(way.y());
            break;
        case GradientHandle::Start:
            axis = {to, m_isRadial ? 2 * centre - to : axis.p2()};
            break;
        case GradientHandle::End:
            axis = {m_isRadial ? 2 * centre - to : axis.p1(), to};
            break;
        case GradientHandle::Centre:
            axis.translate(way);
            break;
        case GradientHandle::Direction:
            axis = QTransform::fromTranslate(centre.x(), centre.y())
                       .rotate(QLineF(centre, to).angleTo(QLineF(centre, m_pressed)))
                       .map(axis.translated(-centre));
            break;
        case GradientHandle::Third:
        case GradientHandle::Fourth:
            breadth = 2 * QLineF(centre, to).length();
        }
    }

    const bool m_isRadial;
    CGradientInstructions m_gradient; // as it was at the press
    GradientHandle m_handle = GradientHandle::None;
    QPointF m_pressed, m_pressedInView;
};

} // namespace

bool CBrushWheel::Turn(const ToolMouse& mouse, int delta, const Row& size, const Row& feathering)
{
    if (mouse.HasControl())
        return false;
    if (mouse.buttons) // a hand that presses hard turns it, too
        return true;
    m_rest += delta;
    const int notches = m_rest / QWheelEvent::DefaultDeltasPerStep;
    m_rest %= QWheelEvent::DefaultDeltasPerStep;
    CMirellFancySlider* slider = (mouse.HasShift() ? feathering : size).Slider();
    if (notches)
        slider->SetValueByUser(slider->GetValue() + notches, CValueControl::Settled::Yes);
    return true;
}

std::unique_ptr<CEditViewTool> MakeMaskTool(MaskKind kind, CDevelopPreview& preview, IMaskTarget& target)
{
    if (kind == MaskKind::Brush)
        return std::make_unique<CMaskBrushTool>(preview, target);
    return std::make_unique<CMaskGradientTool>(preview, target, kind == MaskKind::RadialGradient);
}

double GetBrushDiameter(double size, QSize picture)
{
    return std::max(size * size / 10000 * std::hypot(picture.width(), picture.height()) / 8, 2.0);
}

} // namespace orv
