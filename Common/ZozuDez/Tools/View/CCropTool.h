// CCropTool: the frame of the crop page: drawn anew, resized and moved within the picture, with thirds and a shade.
//
// It starts as the selection, or else as the middle half of what is in sight. While placement is active, the guides'
// ends can be dragged to other edges, and the right button switches their unit.
#pragma once

#include "Common/ZozuDez/Tools/View/CFrameTool.h"

namespace orv {

class CCropTool : public CFrameTool {
    Q_OBJECT

public:
    [[nodiscard]] const QRect& GetCropRect() const { return GetRect(); }
    [[nodiscard]] QSize GetCropSize() const { return GetRect().size(); }
    [[nodiscard]] bool IsFromSelection() const { return m_isFromSelection; }
    [[nodiscard]] bool IsOutsideImage(const QRect& rect) const { return !GetImageRect().contains(rect); }

    void SetCropRect(const QRect& rect); // what is outside of the picture is left out
    bool SetCropSize(QSize size);        // around its middle; false, and no change, when the picture is smaller

    // Both ratios are height by width; 0: free.
    void SetAspectRatio(double ratio) { m_aspect = ratio > 0 ? 1 / ratio : 0; }
    enum class Size { AsItIs, Largest };
    enum class Keep { Once, WhileDragging };
    QSize SetProportion(double ratio, Size size, Keep keep);

    void SetOutsideBrightness(int level); // -50 black, 0 no shade

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnRButtonDown(const ToolMouse& mouse) override;
    bool OnLButtonDblClk(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    void OnKillFocus() override;
    void OnImageChanged() override;
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    void ApplyRequested(); // a double click inside

protected:
    void OnAttached() override;
    [[nodiscard]] Hit HitTest(const ToolMouse& mouse) const override;
    [[nodiscard]] FrameRules GetRules() const override { return {GetImageRect(), m_aspect, false, false}; }

private:
    struct GuideHit {
        Qt::Orientation axis = Qt::Horizontal;
        CDistanceGuide::Part part = CDistanceGuide::Part::None;

        explicit operator bool() const { return part != CDistanceGuide::Part::None; }
        bool operator==(const GuideHit&) const = default;
    };

    [[nodiscard]] Qt::Orientation NearerGuide(QPointF point) const;
    [[nodiscard]] GuideHit HitGuide(const ToolMouse& mouse) const;

    int m_outsideBrightness = -30;
    bool m_isFromSelection = false;
    GuideHit m_hotGuide;
    bool m_dragsGuide = false;
};

} // namespace orv
