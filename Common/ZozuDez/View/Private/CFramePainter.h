// CFramePainter: the thread on which a layer view's pixels are composed and given the screen's colours.
//
// It takes one job at a time, and lets go of the job's document before it answers: a stroke on pixels that are still
// held would have to copy them.
#pragma once

#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/RImage/View/ViewTones.h"

#include <QImage>

#include <chrono>
#include <condition_variable>
#include <thread>

namespace orv {

class CColorManager;

enum class FrameKind { Sharp, Draft, Overview };

struct FrameColours {
    ViewTones tones;
    bool isGrey = false;
    std::shared_ptr<CColorManager> manager;
    QByteArray profile;
};

struct FrameSource {
    DocumentState document;
    bool isImage = false; // it only stands in: what is kept of the real one stays
    bool showsPreviews = true;
};

struct FrameJob {
    FrameKind kind = FrameKind::Sharp;
    FrameSource source;
    FrameColours colours;
    QSize output;
    QRect region;
    QRect known; // what the view has from the last job of this kind
    bool isSameContent = false;
};

struct FrameResult {
    struct Piece {
        QPoint at;    // in the output
        QImage shown; // premultiplied
        QImage own;   // without the screen's colours; null when that is the same
    };
    std::vector<Piece> pieces;
    bool isOpaque = true, hasFailed = false;
    CDIBPtr pixels; // of an overview
    std::chrono::steady_clock::duration time{};
};

class CFramePainter {
public:
    explicit CFramePainter(std::function<void()> onDone); // called on the painter's thread
    ~CFramePainter();

    void Start(FrameJob job); // when the last result has been taken
    [[nodiscard]] std::optional<FrameResult> Take(std::chrono::milliseconds patience);

private:
    void Work(const std::stop_token& stop);
    [[nodiscard]] FrameResult Paint(FrameJob job);

    const std::function<void()> m_onDone;
    std::array<CEMLayerRenderer, 2> m_renderers, m_overviewRenderers; // by isImage

    std::mutex m_lock; // guards the two below
    std::optional<FrameJob> m_job;
    std::optional<FrameResult> m_result;
    std::condition_variable_any m_changed;
    std::jthread m_thread;
};

} // namespace orv
