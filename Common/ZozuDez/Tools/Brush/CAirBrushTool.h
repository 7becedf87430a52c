// CAirBrushTool: every brush: paint and eraser, the retouching brushes, and that for the mask of a filter.
//
// Its options' BrushKind says which it is. The right button paints the second colour, takes from the mask, or sets the
// source of a repair. Dabs are stamped once for each turn of the event loop, however many moves it has brought.
#pragma once

#include "Common/PImage/Drawing/CBrushStroke.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"

namespace orv {

class CAirBrushTool : public CDrawingTool {
    Q_OBJECT

public:
    explicit CAirBrushTool(CEditMgr& session, EditToolId id = EditToolId::None); // None: for a page
    ~CAirBrushTool() override;

    void ShowSourceInBrush(bool show);

    bool OnLButtonDown(const ToolMouse& mouse) override { return Begin(mouse, Qt::LeftButton); }
    bool OnRButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    bool OnRButtonUp(const ToolMouse& mouse) override { return OnLButtonUp(mouse); }
    bool OnMouseWheel(const ToolMouse& mouse, int delta) override { return StepNib(mouse, delta); }
    void OnKillFocus() override { Commit(); }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse&) const override { return {}; }
    void Draw(QPainter& painter) override;
    [[nodiscard]] QWidget* CreateOptionBar() override;

    [[nodiscard]] bool IsDrawing() const override { return bool(m_pStroke); }
    [[nodiscard]] bool HasPendingChange() const override { return IsDrawing(); }
    void Commit() override;
    void Cancel() override;

Q_SIGNALS:
    void CloneSourceSet();
    // Of Develop's repair brushes this is all that comes.
    void StrokeEnded(const std::shared_ptr<const orv::CAirbrushInstructions>& stroke);

protected:
    // Where a stroke goes. Unless it is finished, it takes back what was drawn when it is deleted.
    struct Target {
        virtual ~Target() = default;
        [[nodiscard]] virtual IPaintSurface& Surface() = 0;
        virtual bool Finish(const std::shared_ptr<const CAirbrushInstructions>& stroke) = 0;
    };
    [[nodiscard]] virtual std::unique_ptr<Target> OpenTarget(); // null: not now
    [[nodiscard]] BrushEffectSettings GetEffectSettings() const;
    [[nodiscard]] virtual ColorRef GetStrokeColour(Qt::MouseButton button) const;

    void OnAttached() override { ShowBrush(); }
    void OnOptionChanged() override { ShowBrush(); }

private:
    class CLayerTarget;
    class CMaskTarget;

    [[nodiscard]] BrushKind Kind() const { return GetDrawingOptions().BrushKind; }
    [[nodiscard]] int GetSpacing() const;
    [[nodiscard]] QPoint PlaceOf(const ToolMouse& mouse) const;
    [[nodiscard]] std::optional<QPoint> NearestWithSource(QPoint place) const;
    [[nodiscard]] std::shared_ptr<CAirbrushInstructions> MakeInstruction(
        const ToolMouse& mouse, Qt::MouseButton button) const;
    bool Begin(const ToolMouse& mouse, Qt::MouseButton button);
    void AddPoint(QPoint point);
    void Stamp();
    void ShowBrush();

    std::shared_ptr<CAirbrushInstructions> m_pStroke; // while the button is down
    std::unique_ptr<Target> m_pTarget;
    std::unique_ptr<CBrushStroke> m_pBrush;
    QPointF m_lastDab;
    QTimer m_stamping;

    std::optional<QPoint> m_source, m_anchor; // the first stroke after a new source fixes the way between them
    bool m_showsSource = true;
};

} // namespace orv
