// CViewFrames: what a layer view has drawn, and the choice of what to draw next.
//
// There are three frames: the sharp one, a draft at half its size for drags that the sharp one can't follow, and an
// overview of the whole picture. The newest is painted, stretched if need be, and the others where it doesn't reach.
#pragma once

#include "Common/ZozuDez/View/Private/CFramePainter.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QObject>

class QPainter;

namespace orv {

class CViewFrames final : public QObject {
    Q_OBJECT

public:
    // The size at which all of the picture is drawn, at most its own, and the part of that which is in sight.
    struct Sight {
        QSize output;
        QRect region;
        bool operator==(const Sight&) const = default;
    };

    explicit CViewFrames(std::function<FrameSource()> getSource);

    void ContentChanged() { ++m_content; }
    void SetColours(FrameColours colours);
    void Drop(); // they are of another picture

    // Has drawn what is missing. It waits a moment for what is quick, so that this needn't be painted twice.
    void Order(const Sight& sight);
    void Finish();
    [[nodiscard]] bool IsSharp() const { return IsCurrent(FrameKind::Sharp); }

    // `place` is that of the whole picture; all in pixels of the screen. Its own pixels are enlarged to squares.
    void Paint(QPainter& painter, const QRectF& place, const QRect& area, QSize imageSize, bool isHurried) const;
    [[nodiscard]] QColor GetColourAt(QPointF fraction) const;
    [[nodiscard]] const QImage& GetOverview() const { return Of(FrameKind::Overview).shown; }
    [[nodiscard]] const CDIBPtr& GetOverviewPixels() const { return m_overviewPixels; }

Q_SIGNALS:
    void Drawn(const QRectF& fraction); // of the picture, each side 0 to 1
    void OverviewDrawn();

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    struct Made { // what a frame is of
        Sight sight;
        uint64_t content = 0, colours = 0, picture = 0;
        bool isImage = false;
    };
    struct Frame {
        Made made;
        QImage shown, own;
        bool isOpaque = true;
    };
    struct Running {
        FrameKind kind;
        Made made;
        bool isWhole; // else it adds to the frame
    };
    using Stamps = std::vector<std::pair<uint64_t, std::array<uint64_t, 2>>>; // of each layer's image and mask

    [[nodiscard]] const Frame& Of(FrameKind kind) const { return m_frames[size_t(kind)]; }
    [[nodiscard]] Sight SightOf(FrameKind kind) const;
    [[nodiscard]] bool IsCurrent(FrameKind kind) const;
    [[nodiscard]] std::vector<const Frame*> BestFirst() const;
    [[nodiscard]] bool CanBeStretched() const;
    [[nodiscard]] bool WasPaintedOn(const DocumentState& document) const;

    std::chrono::milliseconds StartNext(); // how long it is worth waiting for
    void Start(FrameKind kind, FrameSource source);
    bool Take(std::chrono::milliseconds patience);
    void OnPainterDone();

    const std::function<FrameSource()> m_getSource;
    FrameColours m_colours;
    Sight m_sight;
    uint64_t m_content = 1, m_coloursVersion = 1, m_picture = 1;

    std::array<Frame, 3> m_frames; // by kind
    CDIBPtr m_overviewPixels;
    std::optional<Running> m_running;
    Stamps m_stamps; // of the last sharp frame

    uint64_t m_orderedContent = 0;
    QElapsedTimer m_sinceChange;
    bool m_isInDrag = false;                                           // changes follow each other closely
    std::chrono::steady_clock::duration m_sharpTime{}, m_strokeTime{}; // of the last sharp ones; pans don't count
    std::chrono::steady_clock::duration* m_pTimed = nullptr;
    QBasicTimer m_handRests, m_overviewWaits;

    CFramePainter m_painter; // last: its thread ends first
};

} // namespace orv
