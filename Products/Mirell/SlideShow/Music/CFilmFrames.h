// CFilmFrames: makes pictures of a film's frames, on the processor and in the size in which they are shown.
//
// QVideoFrame::toImage would start the graphics card for it, and gets the colours of HD films wrong.
#pragma once

#include <QImage>

class QVideoFrame;
struct SwsContext;

class CFilmFrames {
public:
    CFilmFrames() = default;
    ~CFilmFrames();
    CFilmFrames(const CFilmFrames&) = delete;
    CFilmFrames& operator=(const CFilmFrames&) = delete;

    // Upright and no larger than the box. Null when the frame has no pixels.
    [[nodiscard]] QImage Convert(QVideoFrame frame, QSize box);

private:
    SwsContext* m_scaler = nullptr;
};
