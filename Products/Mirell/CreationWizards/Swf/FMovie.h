// FMovie: writes a Flash movie (SWF, version 4): shapes and JPEG pictures, where they stand in each frame, buttons and
// what they do.
//
// Tags are written in the order of the calls. Lengths are twips, of which a pixel has 20. JPEG files are read when the
// movie is written: until then they have to stay. One thread uses a movie.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Threads/Parallel.h"
#include "Products/Mirell/CreationWizards/Swf/FOutStream.h"

#include <QColor>
#include <QSize>
#include <QString>

#include <optional>
#include <vector>

inline constexpr int TwipsPerPixel = 20;

struct FMatrix {
    double scaleX = 1, scaleY = 1;
    int x = 0, y = 0; // twips
};

// Something drawn: one area in a colour or a picture, bounded by lines and curves.
class FShape {
public:
    FShape(QSize bounds, const QColor& fill);                      // in twips
    [[nodiscard]] static FShape OfPicture(QSize bounds, int jpeg); // that fills the bounds
    void SetLine(int width) { m_lineWidth = width; }               // black; before the first MoveTo

    void MoveTo(int x, int y); // begins an outline; the others are relative to where the last one ended
    void LineBy(int dx, int dy);
    void CurveBy(int controlX, int controlY, int dx, int dy);
    void AddRectangle(int x, int y, int width, int height);

private:
    friend class FMovie;

    QSize m_bounds;
    QColor m_fill;
    int m_jpeg = 0, m_lineWidth = 0;
    FOutStream m_records;
};

// What a movie does by itself, or when a button is pressed.
class FActions {
public:
    FActions& Stop();
    FActions& Play();
    FActions& GoToFrame(int frame);
    FActions& Set(const QByteArray& variable, const QByteArray& value);
    FActions& GoToLabelIn(const QByteArray& variable); // and stop there

private:
    friend class FMovie;
    FActions& Push(const QByteArray& text);

    FOutStream m_records;
};

struct FPlace {
    int depth = 0;
    int character = 0; // 0: what stands there moves
    FMatrix matrix = {};
    std::optional<int> opacity = {}; // 0 to 255
    int clipDepth = 0;               // it isn't seen: what stands above it, up to there, is seen inside it only
};

class FMovie {
public:
    explicit FMovie(const QColor& background);

    // Answer the number of the character.
    int DefineJpeg(const QString& path, uint64_t length);
    int DefineShape(const FShape& shape);
    int DefineButton(int symbol, const FActions& onRelease); // pale until the pointer is over it

    void Place(const FPlace& place);
    void Remove(int depth);
    void Do(const FActions& actions);
    void Label(const QByteArray& name); // of the frame that comes
    void ShowFrame(int count = 1);

    // Whole or not at all. EFBIG: it would be too large, or have too many frames.
    [[nodiscard]] orv::Result<> Write(
        const QString& path, QSize pixels, int framesPerSecond, const orv::Progress& progress = {}) const;

private:
    enum Tag : int;
    void Add(Tag tag, const FOutStream& body);
    void AddHeader(Tag tag, uint64_t length);

    struct Part {
        QByteArray bytes;
        QString file; // that follows them
        uint64_t length = 0;
    };
    std::vector<Part> m_parts{1};
    int m_characters = 0;
    int64_t m_frames = 0;
};
