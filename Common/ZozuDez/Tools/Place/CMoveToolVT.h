// CMoveToolVT: moves, scales, mirrors and turns the selected layer, or what is selected of it.
//
// Until the move is applied only a transform changes, and a layer that was moved before starts from its first pixels
// again: however often it is placed, it is resampled once.
#pragma once

#include "Common/ZozuDez/Tools/Place/CFramingTool.h"

namespace orv {

class CEMLayer;
class CLayerMove;

class CMoveToolVT final : public CFramingTool {
    Q_OBJECT

public:
    explicit CMoveToolVT(CEditMgr& session);
    ~CMoveToolVT() override;

    void Align(Qt::Alignment edges); // on the canvas

    [[nodiscard]] bool HasPendingChange() const override { return bool(m_pMove); }
    void Commit() override;
    void Cancel() override;
    void OnImageChanged() override { FollowSoon(); }
    void OnLayerChanged() override { FollowSoon(); }
    void Draw(QPainter& painter) override;
    [[nodiscard]] QWidget* CreateOptionBar() override;

private:
    // What the frame was measured on: finding a layer's content reads all its pixels.
    struct Measured {
        uint64_t layer = 0, pixels = 0, mask = 0;
        std::shared_ptr<const void> text, selection;
        bool operator==(const Measured&) const = default;
    };

    void OnAttached() override { FollowSoon(); }
    void OnDetaching() override { m_frame.reset(); }
    void FollowDocument() override;
    // The same, once a worker has put together a layer that was painted on since it was moved: that takes a second for
    // large pictures. Who takes hold of it earlier waits.
    void FollowSoon();
    void OnFrameMoved() override;
    bool BeginMove();
    void EndMove();

    std::unique_ptr<CLayerMove> m_pMove;
    Measured m_measured;
    QPointF m_contentCentre; // in the layer's own places
    bool m_liftsSelection = false;
};

} // namespace orv
