#include "Products/Mirell/CreationWizards/Swf/FMovie.h"

#include "Common/Platform/CFileReplacement.h"

#include <algorithm>

using namespace orv;

enum FMovie::Tag : int {
    TagEnd = 0,
    TagShowFrame = 1,
    TagSetBackground = 9,
    TagDoAction = 12,
    TagDefineJpeg = 21,
    TagPlaceObject = 26,
    TagRemoveObject = 28,
    TagDefineShape = 32, // with see-through colours
    TagDefineButton = 34,
    TagFrameLabel = 43,
};

namespace {

constexpr int MostDelta = 65535; // of one edge

void WriteBounds(FOutStream& out, QSize size)
{
    const int bits = FOutStream::CountBits({size.width(), size.height()});
    out.Bits(bits, 5);
    for (const int value : {0, size.width(), 0, size.height()})
        out.Bits(value, bits);
    out.Align();
}

void WriteMatrix(FOutStream& out, const FMatrix& matrix)
{
    const auto fixed = [](double scale) { return int64_t(scale * 65536); };
    const bool isScaled = matrix.scaleX != 1 || matrix.scaleY != 1;
    out.Bits(isScaled, 1);
    if (isScaled) {
        const int bits = FOutStream::CountBits({fixed(matrix.scaleX), fixed(matrix.scaleY)});
        out.Bits(bits, 5);
        out.Bits(fixed(matrix.scaleX), bits);
        out.Bits(fixed(matrix.scaleY), bits);
    }
    out.Bits(0, 1); // it isn't turned
    const int bits = matrix.x || matrix.y ? FOutStream::CountBits({matrix.x, matrix.y}) : 0;
    out.Bits(bits, 5);
    out.Bits(matrix.x, bits);
    out.Bits(matrix.y, bits);
    out.Align();
}

void WriteOpacity(FOutStream& out, std::optional<int> opacity)
{
    constexpr int bits = 9;
    out.Bits(0, 1);
    out.Bits(opacity.has_value(), 1);
    out.Bits(opacity ? bits : 1, 4);
    if (opacity)
        for (const int factor : {255, 255, 255, *opacity})
            out.Bits(factor, bits);
    out.Align();
}

void WriteColour(FOutStream& out, const QColor& colour)
{
    for (const int part : {colour.red(), colour.green(), colour.blue(), colour.alpha()})
        out.Number(uint64_t(part), 1);
}

} // namespace

// Shapes

FShape::FShape(QSize bounds, const QColor& fill)
    : m_bounds(bounds)
    , m_fill(fill)
{
}

FShape FShape::OfPicture(QSize bounds, int jpeg)
{
    FShape shape(bounds, QColor());
    shape.m_jpeg = jpeg;
    return shape;
}

void FShape::MoveTo(int x, int y)
{
    const bool hasLine = m_lineWidth > 0;
    m_records.Bits(0, 2);
    m_records.Bits(hasLine, 1);
    m_records.Bits(0b101, 3); // a fill on the right, and a new place
    const int bits = FOutStream::CountBits({x, y});
    m_records.Bits(bits, 5);
    m_records.Bits(x, bits);
    m_records.Bits(y, bits);
    m_records.Bits(1, 1); // the fill
    if (hasLine)
        m_records.Bits(1, 1);
}

void FShape::LineBy(int dx, int dy)
{
    const int parts = std::max(std::abs(dx), std::abs(dy)) / (MostDelta + 1) + 1;
    for (int i = 0; i < parts; ++i) {
        const int x = dx * int64_t(i + 1) / parts - dx * int64_t(i) / parts,
                  y = dy * int64_t(i + 1) / parts - dy * int64_t(i) / parts;
        if (!x && !y)
            continue;
        const int bits = std::max(FOutStream::CountBits({x, y}), 2);
        m_records.Bits(0b11, 2);
        m_records.Bits(bits - 2, 4);
        m_records.Bits(x && y, 1);
        if (!x || !y)
            m_records.Bits(!x, 1);
        if (x)
            m_records.Bits(x, bits);
        if (y)
            m_records.Bits(y, bits);
    }
}

void FShape::CurveBy(int controlX, int controlY, int dx, int dy)
{
    const int bits = std::max(FOutStream::CountBits({controlX, controlY, dx, dy}), 2);
    m_records.Bits(0b10, 2);
    m_records.Bits(bits - 2, 4);
    for (const int delta : {controlX, controlY, dx, dy})
        m_records.Bits(delta, bits);
}

void FShape::AddRectangle(int x, int y, int width, int height)
{
    MoveTo(x + width, y + height);
    LineBy(-width, 0);
    LineBy(0, -height);
    LineBy(width, 0);
    LineBy(0, height);
}

// Actions

FActions& FActions::Stop()
{
    m_records.Number(0x07, 1);
    return *this;
}

FActions& FActions::Play()
{
    m_records.Number(0x06, 1);
    return *this;
}

FActions& FActions::GoToFrame(int frame)
{
    m_records.Number(0x81, 1);
    m_records.Number(2, 2);
    m_records.Number(uint64_t(frame), 2);
    return *this;
}

FActions& FActions::Push(const QByteArray& text)
{
    m_records.Number(0x96, 1);
    m_records.Number(uint64_t(text.size()) + 2, 2);
    m_records.Number(0, 1); // a text
    m_records.Text(text);
    return *this;
}

FActions& FActions::Set(const QByteArray& variable, const QByteArray& value)
{
    Push(variable).Push(value).m_records.Number(0x1D, 1);
    return *this;
}

FActions& FActions::GoToLabelIn(const QByteArray& variable)
{
    Push(variable).m_records.Number(0x1C, 1);
    m_records.Number(0x9F, 1);
    m_records.Number(1, 2);
    m_records.Number(0, 1);
    return *this;
}

// The movie

FMovie::FMovie(const QColor& background)
{
    FOutStream body;
    for (const int part : {background.red(), background.green(), background.blue()})
        body.Number(uint64_t(part), 1);
    Add(TagSetBackground, body);
}

void FMovie::AddHeader(Tag tag, uint64_t length)
{
    constexpr uint64_t longForm = 63;
    FOutStream header;
    header.Number(uint64_t(tag) << 6 | std::min(length, longForm), 2);
    if (length >= longForm)
        header.Number(length, 4);
    m_parts.back().bytes.append(header.Bytes());
}

void FMovie::Add(Tag tag, const FOutStream& body)
{
    AddHeader(tag, uint64_t(body.Bytes().size()));
    m_parts.back().bytes.append(body.Bytes());
}

int FMovie::DefineJpeg(const QString& path, uint64_t length)
{
    static const QByteArray empty("\xFF\xD9\xFF\xD8", 4), end("\xFF\xD9", 2); // older players want them
    FOutStream id;
    id.Number(uint64_t(++m_characters), 2);
    AddHeader(TagDefineJpeg, uint64_t(id.Bytes().size() + empty.size() + end.size()) + length);
    m_parts.back().bytes.append(id.Bytes()).append(empty);
    m_parts.back().file = path;
    m_parts.back().length = length;
    m_parts.push_back({end, {}, 0});
    return m_characters;
}

int FMovie::DefineShape(const FShape& shape)
{
    FOutStream body;
    body.Number(uint64_t(++m_characters), 2);
    WriteBounds(body, shape.m_bounds);
    body.Number(1, 1); // fill
    if (shape.m_jpeg) {
        body.Number(0x41, 1); // not tiled
        body.Number(uint64_t(shape.m_jpeg), 2);
        WriteMatrix(body, {.scaleX = TwipsPerPixel, .scaleY = TwipsPerPixel});
    } else {
        body.Number(0, 1);
        WriteColour(body, shape.m_fill);
    }
    const bool hasLine = shape.m_lineWidth > 0;
    body.Number(hasLine, 1);
    if (hasLine) {
        body.Number(uint64_t(shape.m_lineWidth), 2);
        WriteColour(body, Qt::black);
    }
    body.Bits(1, 4); // bits of a fill's index
    body.Bits(hasLine, 4);
    FOutStream records = shape.m_records;
    records.Bits(0, 6);
    records.Align();
    body.Append(records);
    Add(TagDefineShape, body);
    return m_characters;
}

int FMovie::DefineButton(int symbol, const FActions& onRelease)
{
    constexpr struct {
        int state;
        std::optional<int> opacity;
    } looks[] = {{0b0001, 63}, {0b0010, {}}, {0b0100, {}}, {0b1000, {}}}; // up, over, down, and where it is hit
    FOutStream records;
    for (const auto& [state, opacity] : looks) {
        records.Number(uint64_t(state), 1);
        records.Number(uint64_t(symbol), 2);
        records.Number(1, 2); // depth
        WriteMatrix(records, {});
        WriteOpacity(records, opacity);
    }
    FOutStream body;
    body.Number(uint64_t(++m_characters), 2);
    body.Number(0, 1);
    body.Number(uint64_t(records.Bytes().size()) + 3, 2); // from here to the actions
    body.Append(records);
    body.Number(0, 1);
    constexpr int released = 0x08;
    body.Number(0, 2); // the last condition
    body.Number(released, 2);
    body.Append(onRelease.m_records);
    body.Number(0, 1);
    Add(TagDefineButton, body);
    return m_characters;
}

void FMovie::Place(const FPlace& place)
{
    FOutStream body;
    body.Bits(0, 1);
    body.Bits(place.clipDepth > 0, 1);
    body.Bits(0, 2);
    body.Bits(place.opacity.has_value(), 1);
    body.Bits(1, 1); // a matrix
    body.Bits(place.character > 0, 1);
    body.Bits(place.character == 0, 1);
    body.Number(uint64_t(place.depth), 2);
    if (place.character)
        body.Number(uint64_t(place.character), 2);
    WriteMatrix(body, place.matrix);
    if (place.opacity)
        WriteOpacity(body, place.opacity);
    if (place.clipDepth)
        body.Number(uint64_t(place.clipDepth), 2);
    Add(TagPlaceObject, body);
}

void FMovie::Remove(int depth)
{
    FOutStream body;
    body.Number(uint64_t(depth), 2);
    Add(TagRemoveObject, body);
}

void FMovie::Do(const FActions& actions)
{
    FOutStream body = actions.m_records;
    body.Number(0, 1);
    Add(TagDoAction, body);
}

void FMovie::Label(const QByteArray& name)
{
    FOutStream body;
    body.Text(name);
    Add(TagFrameLabel, body);
}

void FMovie::ShowFrame(int count)
{
    for (int i = 0; i < count; ++i)
        Add(TagShowFrame, {});
    m_frames += std::max(count, 0);
}

Result<> FMovie::Write(const QString& path, QSize pixels, int framesPerSecond, const Progress& progress) const
{
    constexpr int mostInTwoBytes = 65535, version = 4, fixedLength = 8, percent = 100;
    const QByteArray end(2, '\0');
    FOutStream frame;
    WriteBounds(frame, pixels * TwipsPerPixel);
    frame.Number(uint64_t(framesPerSecond) << 8, 2);
    frame.Number(uint64_t(m_frames), 2);
    uint64_t length = uint64_t(fixedLength + frame.Bytes().size() + end.size());
    for (const Part& part : m_parts)
        length += uint64_t(part.bytes.size()) + part.length;
    if (length > UINT32_MAX || m_frames > mostInTwoBytes || m_characters > mostInTwoBytes)
        return Failure("a movie can't be that long", EFBIG);

    FOutStream header;
    header.Number(uint64_t('F' | 'W' << 8 | 'S' << 16 | version << 24), 4);
    header.Number(length, 4);
    header.Append(frame);

    CFileReplacement file(path, CFileReplacement::Links::Replace);
    if (Result<> opened = file.Open(); !opened)
        return opened;
    uint64_t written = 0;
    const auto write = [&](const QByteArray& bytes) -> Result<> {
        written += uint64_t(bytes.size());
        if (progress && !progress(int(written * percent / length), percent))
            return Failure("cancelled", ECANCELED);
        return file.Write(bytes);
    };
    Result<> done = write(header.Bytes());
    for (const Part& part : m_parts) {
        if (done)
            done = write(part.bytes);
        if (!done || part.file.isEmpty())
            continue;
        const Result<QByteArray> jpeg = ReadWholeFile(part.file);
        if (!jpeg)
            return tl::unexpected(jpeg.error());
        if (uint64_t(jpeg->size()) != part.length)
            return Failure("a picture of the movie has changed", EIO);
        done = write(*jpeg);
    }
    if (done)
        done = write(end);
    return done ? file.Commit() : done;
}
