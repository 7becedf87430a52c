#include "Products/Mirell/CreationWizards/Swf/FlashStage.h"

#include <cmath>

namespace {

// One slide's part of the movie. The numbers of depths are those of the pictures of one slide; the next one begins with
// an empty stage.
class CSlideFrames {
public:
    CSlideFrames(
        const FlashStage& stage, int showSeconds, int changeSeconds, const FlashPicture& from, const FlashPicture& to)
        : m_stage(stage)
        , m_movie(stage.movie)
        , m_from(from)
        , m_to(to)
        , m_shown(showSeconds * stage.framesPerSecond)
        , m_changing(changeSeconds * stage.framesPerSecond)
    {
    }

    void Cut()
    {
        Put(Above, m_from.shape, m_stage.GetPlace(m_from));
        m_movie.ShowFrame(m_shown + 1);
        m_movie.Remove(Above);
    }

    void Fade()
    {
        const FMatrix from = m_stage.GetPlace(m_from), to = m_stage.GetPlace(m_to);
        m_movie.Place({.depth = Below, .character = m_to.shape, .matrix = to, .opacity = 0});
        Put(Above, m_from.shape, from);
        m_movie.ShowFrame(m_shown + 1);
        for (int i = 0; i < m_changing; ++i) {
            const int level = 255 * i / m_changing;
            m_movie.Place({.depth = Below, .matrix = to, .opacity = level});
            m_movie.Place({.depth = Above, .matrix = from, .opacity = 255 - level});
            m_movie.ShowFrame();
        }
        RemoveAll({Below, Above});
    }

    // To the left, with the background behind it.
    void Slide()
    {
        Put(Above, m_from.shape, m_stage.GetPlace(m_from));
        m_movie.ShowFrame(m_shown);
        Put(Below, m_to.shape, m_stage.GetPlace(m_to));
        Put(Cover, m_stage.DefineCover(m_stage.size.width(), m_stage.size.height()), {});
        for (int i = 0; i < m_changing; ++i) {
            const int gone = Step(m_stage.size.width()) * i;
            Move(Cover, -gone, 0);
            m_movie.Place({.depth = Above, .matrix = m_stage.GetPlace(m_from, -gone, 0)});
            m_movie.ShowFrame();
        }
        RemoveAll({Below, Cover, Above});
    }

    // Four quarters leave through the corners.
    void Iris()
    {
        const int width = m_stage.size.width() / 2, height = m_stage.size.height() / 2;
        const int pictureWidth = (m_from.size.width() + 1) / 2, pictureHeight = (m_from.size.height() + 1) / 2;
        const int cover = m_stage.DefineCover(width + 1, height + 1);
        constexpr int count = 4;
        for (int i = 0; i < count; ++i) {
            Put(Cover + i, cover, {.x = i % 2 * width * TwipsPerPixel, .y = i / 2 * height * TwipsPerPixel});
            Put(Above + i, DefinePiece({i % 2 * pictureWidth, i / 2 * pictureHeight, pictureWidth, pictureHeight}),
                m_stage.GetPlace(m_from));
        }
        m_movie.ShowFrame(m_shown);
        Put(Below, m_to.shape, m_stage.GetPlace(m_to));
        for (int frame = 0; frame <= m_changing; ++frame) {
            for (int i = 0; i < count; ++i) {
                const int dx = (i % 2 ? 1 : -1) * width * frame / m_changing,
                          dy = (i / 2 ? 1 : -1) * height * frame / m_changing;
                Move(Cover + i, i % 2 * width + dx, i / 2 * height + dy);
                m_movie.Place({.depth = Above + i, .matrix = m_stage.GetPlace(m_from, dx, dy)});
            }
            m_movie.ShowFrame();
        }
        m_movie.Remove(Below);
        for (int i = 0; i < count; ++i)
            RemoveAll({Cover + i, Above + i});
    }

    // It becomes a line, out of which the next one grows.
    void Stretch()
    {
        Put(Above, m_from.shape, m_stage.GetPlace(m_from));
        m_movie.ShowFrame(m_shown);
        const int half = (m_changing + 1) / 2;
        for (int i = 0; i < half; ++i) {
            m_movie.Place({.depth = Above, .matrix = m_stage.GetPlace(m_from, 0, 0, 1 - double(i) / half)});
            m_movie.ShowFrame();
        }
        m_movie.Remove(Above);
        Put(Below, m_to.shape, m_stage.GetPlace(m_to, 0, 0, 0));
        for (int i = 0; i <= half; ++i) {
            m_movie.Place({.depth = Below, .matrix = m_stage.GetPlace(m_to, 0, 0, double(i) / half)});
            m_movie.ShowFrame();
        }
        m_movie.Remove(Below);
    }

    void Doors()
    {
        const int half = (m_stage.size.width() + 1) / 2, pictureHalf = (m_from.size.width() + 1) / 2;
        const int cover = m_stage.DefineCover(half, m_stage.size.height());
        Put(Below, m_to.shape, m_stage.GetPlace(m_to));
        for (const int i : {0, 1}) {
            Put(Cover + i, cover, {.x = i * half * TwipsPerPixel});
            Put(Above + i, DefinePiece({i * pictureHalf, 0, pictureHalf, m_from.size.height()}),
                m_stage.GetPlace(m_from));
        }
        m_movie.ShowFrame(m_shown);
        for (int frame = 0; frame < m_changing; ++frame) {
            for (const int i : {0, 1}) {
                const int gone = (i ? 1 : -1) * Step(half) * frame;
                Move(Cover + i, i * half + gone, 0);
                m_movie.Place({.depth = Above + i, .matrix = m_stage.GetPlace(m_from, gone, 0)});
            }
            m_movie.ShowFrame();
        }
        RemoveAll({Below, Cover, Cover + 1, Above, Above + 1});
    }

private:
    enum Depth { Below = 5, Cover = 10, Above = 20 };

    [[nodiscard]] int Step(int way) const { return (way + m_changing - 1) / m_changing; }
    void Put(int depth, int character, const FMatrix& matrix)
    {
        m_movie.Place({.depth = depth, .character = character, .matrix = matrix});
    }
    void Move(int depth, int x, int y)
    {
        m_movie.Place({.depth = depth, .matrix = {.x = x * TwipsPerPixel, .y = y * TwipsPerPixel}});
    }
    void RemoveAll(std::initializer_list<int> depths)
    {
        for (const int depth : depths)
            m_movie.Remove(depth);
    }
    // A little wider, so that no line shows between two.
    int DefinePiece(const QRect& part)
    {
        const QRect inside = part.adjusted(0, 0, 1, 1).intersected(QRect(QPoint(), m_from.size));
        FShape shape = FShape::OfPicture(m_from.size * TwipsPerPixel, m_from.jpeg);
        shape.AddRectangle(inside.x() * TwipsPerPixel, inside.y() * TwipsPerPixel, inside.width() * TwipsPerPixel,
            inside.height() * TwipsPerPixel);
        return m_movie.DefineShape(shape);
    }

    const FlashStage& m_stage;
    FMovie& m_movie;
    const FlashPicture &m_from, &m_to;
    const int m_shown, m_changing; // frames
};

// Buttons

FShape MakeCircle(double diameter)
{
    const int size = int(diameter) * TwipsPerPixel;
    const auto part = [size](double share) { return int(share * size); };
    FShape circle({size, size}, Qt::white);
    circle.SetLine(TwipsPerPixel);
    circle.MoveTo(part(0.8535), part(0.8535));
    const int slant = part(0.1465), straight = part(0.207);
    circle.CurveBy(-slant, slant, -straight, 0);
    circle.CurveBy(-straight, 0, -slant, -slant);
    circle.CurveBy(-slant, -slant, 0, -straight);
    circle.CurveBy(0, -straight, slant, -slant);
    circle.CurveBy(slant, -slant, straight, 0);
    circle.CurveBy(straight, 0, slant, slant);
    circle.CurveBy(slant, slant, 0, straight);
    circle.CurveBy(0, straight, -slant, slant);
    return circle;
}

// Outlines as parts of half the button's size, from its upper left corner.
using Outline = std::vector<QPointF>;
struct ButtonKind {
    int column; // from the right
    std::vector<Outline> symbol;
    FActions actions;
};

Outline Box(double left, double top, double right, double bottom)
{
    return {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}

// Stop goes to the very first frame, which says what is next.
std::vector<ButtonKind> GetButtonKinds(FlashButtons buttons)
{
    constexpr double low = 1 - 0.7071, high = 1 + 0.7071;
    std::vector<ButtonKind> kinds{{2, {Box(0.5, low, 0.67, high), Outline{{0.67, 1}, {1.377, low}, {1.377, high}}},
                                      FActions().GoToLabelIn("prev")},
        {1, {Box(1.33, low, 1.5, high), Outline{{1.33, 1}, {0.623, high}, {0.623, low}}},
            FActions().GoToLabelIn("next")}};
    if (buttons == FlashButtons::All) {
        kinds.push_back({3, {Box(0.533, 0.533, 1.467, 1.467)}, FActions().Stop().GoToFrame(0)});
        kinds.push_back({5, {Outline{{1.5, 1}, {0.634, 1.5}, {0.634, 0.5}}}, FActions().Play()});
        kinds.push_back({4, {Box(0.75, low, 0.92, high), Box(1.08, low, 1.25, high)}, FActions().Stop()});
    }
    return kinds;
}

FShape MakeSymbol(const std::vector<Outline>& outlines, double diameter)
{
    const double unit = diameter / 2 * TwipsPerPixel;
    FShape symbol(QSize(int(2 * unit), int(2 * unit)), Qt::blue);
    for (const Outline& outline : outlines) {
        const auto at = [&](size_t i) { return (outline[i % outline.size()] * unit).toPoint(); };
        symbol.MoveTo(at(0).x(), at(0).y());
        for (size_t i = 0; i < outline.size(); ++i)
            symbol.LineBy(at(i + 1).x() - at(i).x(), at(i + 1).y() - at(i).y());
    }
    return symbol;
}

} // namespace

FlashPicture FlashStage::Define(const QString& jpeg, uint64_t length, QSize pictureSize) const
{
    FlashPicture picture{.jpeg = movie.DefineJpeg(jpeg, length), .size = pictureSize};
    const QSize twips = pictureSize * TwipsPerPixel;
    FShape shape = FShape::OfPicture(twips, picture.jpeg);
    shape.AddRectangle(0, 0, twips.width(), twips.height());
    picture.shape = movie.DefineShape(shape);
    return picture;
}

FMatrix FlashStage::GetPlace(const FlashPicture& picture, int dx, int dy, double width) const
{
    double scaleX = double(size.width()) / picture.size.width(), scaleY = double(size.height()) / picture.size.height();
    if (!stretches)
        scaleX = scaleY = std::min({scaleX, scaleY, 1.0});
    scaleX *= width;
    const auto centre = [](int room, double length) { return int((room - length) / 2 * TwipsPerPixel); };
    return {.scaleX = scaleX,
        .scaleY = scaleY,
        .x = centre(size.width(), picture.size.width() * scaleX) + dx * TwipsPerPixel,
        .y = centre(size.height(), picture.size.height() * scaleY) + dy * TwipsPerPixel};
}

int FlashStage::DefineCover(int width, int height) const
{
    FShape cover(QSize(width, height) * TwipsPerPixel, background);
    cover.AddRectangle(0, 0, width * TwipsPerPixel, height * TwipsPerPixel);
    return movie.DefineShape(cover);
}

void AddSlide(const FlashStage& stage, FlashTransition transition, int showSeconds, int changeSeconds,
    const FlashPicture& from, const FlashPicture& to)
{
    CSlideFrames frames(stage, showSeconds, changeSeconds, from, to);
    switch (changeSeconds > 0 ? transition : FlashTransition::Cut) {
    case FlashTransition::Cut:
        return frames.Cut();
    case FlashTransition::Fade:
        return frames.Fade();
    case FlashTransition::Slide:
        return frames.Slide();
    case FlashTransition::Iris:
        return frames.Iris();
    case FlashTransition::Stretch:
        return frames.Stretch();
    case FlashTransition::Doors:
        return frames.Doors();
    }
}

void AddButtons(const FlashStage& stage, FlashButtons buttons)
{
    constexpr int firstDepth = 301, paleness = 84;
    if (buttons == FlashButtons::None)
        return;
    const double diameter = std::min(stage.size.width(), stage.size.height()) * 0.1;
    const int circle = stage.movie.DefineShape(MakeCircle(diameter));
    int depth = firstDepth;
    for (const ButtonKind& kind : GetButtonKinds(buttons)) {
        const FMatrix place{.x = int((stage.size.width() - kind.column * diameter) * TwipsPerPixel),
            .y = int((stage.size.height() - diameter) * TwipsPerPixel)};
        stage.movie.Place({.depth = depth++, .character = circle, .matrix = place, .opacity = paleness});
        const int symbol = stage.movie.DefineShape(MakeSymbol(kind.symbol, diameter));
        stage.movie.Place(
            {.depth = depth++, .character = stage.movie.DefineButton(symbol, kind.actions), .matrix = place});
    }
}
