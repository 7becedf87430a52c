// make-filter-pictures RESOURCES: draws the painting's brush, the grunge texture and the border's textures and edges.
// They come from fixed numbers and are committed; run this only to change them.
#include <QDir>
#include <QImage>

#include <cmath>
#include <cstdio>
#include <numbers>

using namespace Qt::StringLiterals;

namespace {

constexpr double Turn = 2 * std::numbers::pi;

// From 0 to 1.
double Chance(int a, int b, int seed)
{
    uint32_t bits = uint32_t(a) * 0x9E3779B1 ^ uint32_t(b) * 0x85EBCA77 ^ uint32_t(seed) * 0xC2B2AE3D;
    bits = (bits ^ bits >> 15) * 0x2C1B3C6D;
    bits = (bits ^ bits >> 12) * 0x297A2D39;
    return (bits ^ bits >> 15) / 4294967295.0;
}

double Step(double from, double to, double value)
{
    const double part = std::clamp((value - from) / (to - from), 0.0, 1.0);
    return part * part * (3 - 2 * part);
}

double Fraction(double value)
{
    return value - std::floor(value);
}

int Wrapped(double place, int count)
{
    return (int(std::floor(place)) % count + count) % count;
}

// From -1 to 1, with so many cells across and down. Like all that follows it repeats when x or y grows by 1.
double Noise(double x, double y, int across, int down, int seed)
{
    x *= across;
    y *= down;
    const auto at
        = [&](int right, int below) { return Chance(Wrapped(x + right, across), Wrapped(y + below, down), seed); };
    const double part = Step(0, 1, Fraction(x));
    return 2
        * std::lerp(std::lerp(at(0, 0), at(1, 0), part), std::lerp(at(0, 1), at(1, 1), part), Step(0, 1, Fraction(y)))
        - 1;
}

double Clouds(double x, double y, int across, int down, int octaves, int seed, double falling = 0.55)
{
    double sum = 0;
    for (int i = 0; i < octaves; ++i)
        sum += Noise(x + 0.37 * i, y + 0.61 * i, across << i, down << i, seed + i) * std::pow(falling, i);
    return sum * (1.3 - falling);
}

struct Cell {
    double nearest = 9, second = 9, tone = 0;
};

Cell Cells(double x, double y, int count, int seed)
{
    Cell cell;
    for (int i = 0; i < 9; ++i) {
        const double left = std::floor(x * count) + i % 3 - 1, top = std::floor(y * count) + i / 3 - 1;
        const auto chance = [&](int more) { return Chance(Wrapped(left, count), Wrapped(top, count), seed + more); };
        const double distance = std::hypot(left + chance(0) - x * count, top + chance(1) - y * count);
        cell = distance < cell.nearest ? Cell{distance, cell.nearest, chance(2) - 0.5}
                                       : Cell{cell.nearest, std::min(cell.second, distance), cell.tone};
    }
    return cell;
}

// Threads over and under each other; `shift` 1 is a plain weave, more a twill.
double Woven(double x, double y, int threads, int shift, int seed)
{
    const bool isWarp = (Wrapped(x * threads, threads) + Wrapped(y * threads, threads)) % (shift + 1) != 0;
    const double round = std::sin(Fraction((isWarp ? x : y) * threads) * Turn / 2);
    return 0.8 * round - 0.5 + 0.6 * (isWarp ? Noise(x, y, threads, 12, seed) : Noise(x, y, 12, threads, seed + 1))
        + (shift > 1 ? isWarp ? -0.4 : 0.7 : 0);
}

double Grain(double x, double y, int rings, int seed)
{
    const double age = Fraction(y * rings + 1.1 * Clouds(x, y, 2, 5, 3, seed, 0.35));
    return 0.45 - 0.9 * Step(0.3, 0.92, age) * Step(1, 0.92, age) + 0.45 * Clouds(x, y, 8, 200, 2, seed + 9)
        + 0.3 * Noise(x, y, 2, 9, seed + 5);
}

struct Texture {
    const char* name;
    QRgb dark, light;
    double (*tone)(double x, double y); // from -1 to 1
};

// clang-format off
constexpr Texture s_textures[] = {
    {"Paper", 0xDDD8CC, 0xFFFDF7, [](double x, double y) { return 0.7 * Clouds(x, y, 96, 96, 4, 1, 0.8) + 0.2 * Clouds(x, y, 8, 8, 3, 5); }},
    {"Parchment", 0xC4A46E, 0xF4E6C2, [](double x, double y) { return Clouds(x, y, 5, 5, 8, 11, 0.68) + 0.15; }},
    {"Canvas", 0xB9AF98, 0xF3EDDD, [](double x, double y) { return Woven(x, y, 96, 1, 21); }},
    {"Linen", 0x8F9498, 0xDFE2E2, [](double x, double y) { return 0.5 * (Clouds(x, y, 256, 12, 2, 31) + Clouds(x, y, 12, 256, 2, 33)); }},
    {"Denim", 0x16294A, 0x7F9DC4, [](double x, double y) { return 0.8 * Woven(x, y, 144, 2, 41) + 0.2 * Clouds(x, y, 6, 6, 3, 44); }},
    {"Oak", 0x94683A, 0xDCB680, [](double x, double y) { return Grain(x, y, 14, 51); }},
    {"Walnut", 0x2E1B10, 0x75502F, [](double x, double y) { return Grain(x, y, 9, 61); }},
    {"Marble", 0x7D828A, 0xF6F5F1, [](double x, double y) {
        const double vein = std::abs(std::sin(Turn * (x + y + 0.45 * Clouds(x, y, 4, 4, 7, 71))));
        return 0.9 - 1.1 * std::exp(-9 * vein) * (0.7 + 0.6 * Noise(x, y, 5, 5, 79)) - 0.35 * std::abs(Clouds(x, y, 6, 6, 6, 81)); }},
    {"Granite", 0x38363A, 0xD5CCC6, [](double x, double y) {
        const double push = 0.004 * Clouds(x, y, 100, 100, 2, 95);
        return 1.4 * Cells(x + push, y - push, 120, 91).tone + 0.5 * Clouds(x, y, 40, 40, 4, 97, 0.8); }},
    {"Slate", 0x22272C, 0x5B646C, [](double x, double y) { return 0.5 * Clouds(x, y, 3, 7, 7, 101, 0.7) + 9 * (Clouds(x, y, 4, 9, 7, 111) - Clouds(x + 0.002, y + 0.002, 4, 9, 7, 111)); }},
    {"Cork", 0x74492A, 0xD9AB72, [](double x, double y) {
        const Cell cell = Cells(x + 0.008 * Clouds(x, y, 50, 50, 3, 125), y + 0.008 * Clouds(x, y, 50, 50, 3, 128), 56, 121);
        return 0.35 + cell.tone * 0.8 - 0.7 * Step(0.12, 0, cell.second - cell.nearest) + 0.4 * Clouds(x, y, 128, 128, 2, 131); }},
    {"Leather", 0x2A120C, 0x7B4029, [](double x, double y) {
        const auto height = [](double across, double down) {
            const Cell cell = Cells(across + 0.003 * Noise(across, down, 64, 64, 145), down, 72, 141);
            return Step(0, 0.35, cell.second - cell.nearest);
        };
        return 0.35 * height(x, y) + 0.45 * (height(x + 0.0012, y + 0.0012) - height(x, y)) - 0.25 + 0.25 * Clouds(x, y, 4, 4, 5, 147); }},
};

// A place in a picture of 3 by 2, in heights.
struct Place {
    double x, y;

    [[nodiscard]] double FromSide() const { return std::min(x, 1.5 - x); }
    [[nodiscard]] double FromEnd() const { return std::min(y, 1 - y); }
    [[nodiscard]] double Depth(double corner = 0) const // from the border
    {
        const double across = corner - FromSide(), down = corner - FromEnd();
        return across > 0 && down > 0 ? corner - std::hypot(across, down) : std::min(FromSide(), FromEnd());
    }
    [[nodiscard]] double Rough(int cells, int octaves, int seed, double falling = 0.55) const { return Clouds(x / 2, y / 2, 2 * cells, 2 * cells, octaves, seed, falling); }
    [[nodiscard]] double FromHoles(double spacing, double depth) const // a row of them along each border
    {
        const auto off = [=](double along) { return (Fraction(along / spacing + 0.5) - 0.5) * spacing; };
        return std::min(std::hypot(off(x), FromEnd() - depth), std::hypot(off(y), FromSide() - depth));
    }
};

double Inside(double depth)
{
    return Step(-0.001, 0.001, depth);
}

constexpr struct {
    const char* name;
    double (*shown)(Place);
} s_edges[] = {
    {"Torn", [](Place at) { return Inside(at.Depth() - 0.032 - 0.026 * at.Rough(6, 7, 1)); }},
    {"Deckle", [](Place at) { return Inside(at.Depth() - 0.014 - 0.009 * at.Rough(45, 3, 11)); }},
    {"Brushed", [](Place at) {
        return Step(0, 0.03, at.FromSide() - 0.075 - 0.06 * Clouds(at.x / 2, at.y, 4, 14, 6, 21, 0.75)) * Step(0, 0.006, at.FromEnd() - 0.03 - 0.024 * Clouds(at.x / 2, at.y, 5, 40, 4, 27)); }},
    {"Film", [](Place at) {
        const double hole = std::hypot(std::max(std::abs(Fraction(at.x * 8) - 0.5) / 8 - 0.016, 0.0), std::max(std::abs(at.FromEnd() - 0.06) - 0.022, 0.0));
        return std::max(Inside(std::min(at.FromEnd() - 0.125, at.FromSide() - 0.02)), Inside(0.01 - hole)); }},
    {"Stamp", [](Place at) { return Inside(at.FromHoles(1.0 / 16, 0) - 0.02); }},
    {"Scalloped", [](Place at) { return std::max(Inside(at.Depth() - 0.05), Inside(0.03 - at.FromHoles(0.05, 0.05)) * Inside(std::max(at.FromSide(), at.FromEnd()) - 0.029) * Inside(at.Depth() - 0.01)); }},
    {"Zigzag", [](Place at) {
        const auto teeth = [](double along) { return 0.05 * std::abs(Fraction(along * 20) - 0.5) + 0.003; };
        return Inside(std::min(at.FromEnd() - teeth(at.x), at.FromSide() - teeth(at.y))); }},
    {"Rounded", [](Place at) { return Inside(at.Depth(0.09) - 0.002); }},
    {"Oval", [](Place at) { return Step(0.995, 0.99, std::hypot(at.x / 0.75 - 1, at.y * 2 - 1)); }},
    {"Sprayed", [](Place at) { return Step(-0.1, 0.1, Step(0, 0.13, at.Depth(0.12)) * 2.4 - 1.2 + at.Rough(170, 2, 41)); }},
    {"Watercolour", [](Place at) {
        const auto wash = [&](int seed, double depth) { return Step(0, 0.006, at.Depth(0.1) - depth - 0.035 * at.Rough(4, 6, seed)); };
        return 0.3 * wash(51, 0.036) + 0.3 * wash(61, 0.055) + 0.4 * Step(0.04, 0.13, at.Depth(0.1) + 0.03 * at.Rough(6, 5, 71)); }},
    {"Dotted", [](Place at) {
        const Place dot{(std::floor(at.x * 60) + 0.5) / 60, (std::floor(at.y * 60) + 0.5) / 60};
        return Inside(Step(-0.02, 0.13, dot.Depth(0.1)) / 75 - std::hypot(at.x - dot.x, at.y - dot.y)); }},
};
// clang-format on

// Dark on white: blunt where the brush was set down, fraying where it was lifted. It slants, so that the
// stroke and its mirror image cross.
double Brush(double column, double row)
{
    const double x = 0.5 + (column + row - 1) * 0.62, y = 0.5 + (row - column) * 1.9;
    if (x < 0 || x > 1 || y < 0 || y > 1)
        return 1;
    const double across = (y - 0.5 - 0.16 * std::sin(x * 3.4 + 0.2) + 0.08) / (0.36 - 0.12 * x);
    const double bristle = Clouds(0, across / 4, 1, 28, 2, 7);
    const double start = 0.02 + 0.1 * across * across + 0.015 * bristle,
                 end = 0.86 - 0.2 * across * across + 0.14 * bristle;
    return 1
        - Step(1, 0.94, std::abs(across) + 0.05 * Noise(x, y, 14, 3, 3)) * Step(start, start + 0.01, x)
        * Step(end, end - 0.02, x);
}

// Mostly white, since pictures are multiplied by it.
double Grunge(double x, double y)
{
    const double stains = Step(-0.15, 0.7, Clouds(x, y, 5, 4, 8, 201, 0.7)),
                 specks = Step(0.52, 0.7, Clouds(x, y, 150, 100, 3, 211, 0.7) + 0.25 * stains);
    const double scratches = Step(0.8, 0.97, Noise(x + 0.004 * Noise(x, y, 3, 3, 220), y, 700, 5, 221))
        * Step(0.1, 0.6, Clouds(x, y, 20, 6, 3, 222));
    const double cracks
        = Step(0.012, 0, std::abs(Clouds(x, y, 4, 3, 7, 231))) * Step(0.05, 0.4, Noise(x, y, 6, 4, 239));
    return (0.95 + 0.05 * Clouds(x, y, 400, 270, 2, 241)) * (1 - 0.33 * stains) * (1 - 0.5 * specks)
        * (1 - 0.45 * scratches) * (1 - 0.4 * cracks);
}

template<typename Colour>
bool Save(const QString& path, QSize size, QImage::Format format, const Colour& colourAt)
{
    QImage picture(size, QImage::Format_RGB32);
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x)
            picture.setPixel(x, y, colourAt((x + 0.5) / size.width(), (y + 0.5) / size.height()));
    const bool isSaved = QDir().mkpath(QFileInfo(path).path())
        && picture.convertToFormat(format).save(path, nullptr, path.endsWith(u"png") ? 0 : 82);
    if (!isSaved)
        std::fprintf(stderr, "%s can't be written\n", qPrintable(path));
    return isSaved;
}

QRgb Between(QRgb from, QRgb to, double part)
{
    const auto mix
        = [&](int (*of)(QRgb)) { return int(std::lerp(of(from), of(to), std::clamp(part, 0.0, 1.0)) + 0.5); };
    return qRgb(mix(qRed), mix(qGreen), mix(qBlue));
}

template<typename Grey>
bool SaveGrey(const QString& path, QSize size, const Grey& greyAt)
{
    return Save(
        path, size, QImage::Format_Grayscale8, [&](double x, double y) { return Between(0, 0xFFFFFF, greyAt(x, y)); });
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    if (argc != 2) {
        std::fputs("usage: make-filter-pictures RESOURCES\n", stderr);
        return 2;
    }
    const QString folder = QCoreApplication::arguments()[1];
    bool isDone = SaveGrey(folder + u"/filters/brush.png"_s, {480, 480}, Brush)
        && SaveGrey(folder + u"/filters/grunge.jpg"_s, {1800, 1200}, Grunge);
    for (const Texture& texture : s_textures)
        isDone &= Save(u"%1/borders/textures/%2.jpg"_s.arg(folder, QLatin1StringView(texture.name)), {768, 768},
            QImage::Format_RGB32,
            [&](double x, double y) { return Between(texture.dark, texture.light, (texture.tone(x, y) + 1) / 2); });
    for (const auto& edge : s_edges)
        isDone &= SaveGrey(u"%1/borders/edges/%2.png"_s.arg(folder, QLatin1StringView(edge.name)), {1800, 1200},
            [&](double x, double y) {
                return edge.shown({1.5 * x, y});
            });
    return isDone ? 0 : 1;
}
