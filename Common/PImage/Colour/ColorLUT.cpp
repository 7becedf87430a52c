#include "Common/PImage/Colour/ColorLUT.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/ResourceLibrary.h"

#include <charconv>
#include <cmath>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr std::string_view s_blanks = " \t\r\n\v\f";
constexpr qint64 s_largestFile = 1 << 30;

// What is left of a file's text.
struct Text {
    std::string_view rest;

    bool SkipBlanks() // false at the end
    {
        rest.remove_prefix(std::min(rest.find_first_not_of(s_blanks), rest.size()));
        return !rest.empty();
    }
    std::string_view Line()
    {
        const std::string_view line = rest.substr(0, rest.find_first_of("\r\n"));
        rest.remove_prefix(line.size());
        return line;
    }
    // Many tables dip a little below black.
    template<typename T>
    bool Read(T& value)
    {
        if (SkipBlanks() && rest.front() == '+')
            rest.remove_prefix(1);
        const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
        rest.remove_prefix(end - rest.data());
        value = std::max(value, T());
        return error == std::errc() && std::isfinite(double(value));
    }
};

bool GoesOn(const Progress& progress, int done, int total)
{
    return !progress || progress(done, total);
}

// Only for as many values as the text can hold: each takes two bytes at least.
bool MakeRoom(ColorLUT& table, const Text& text)
{
    if (table.size < 2 || table.size > ColorLUT::s_largestSize
        || table.IndexOf(table.size, 0, 0) * 2 > text.rest.size() + 1)
        return false;
    table.values.resize(table.IndexOf(table.size, 0, 0));
    return true;
}

Result<ColorLUT> ParseCube(Text text, const Progress& progress)
{
    ColorLUT table;
    while (text.SkipBlanks() && std::string_view("0123456789.+-").find(text.rest.front()) == std::string_view::npos) {
        const std::string_view line = text.Line();
        if (line.starts_with("LUT_3D_SIZE"))
            Text{line.substr(11)}.Read(table.size);
        else if (const size_t open = line.find('"'), close = line.rfind('"'); line.starts_with("TITLE") && open < close)
            table.title = QString::fromUtf8(line.substr(open + 1, close - open - 1));
    }
    if (!MakeRoom(table, text))
        return Failure("no three-dimensional table of a size from 2 to 256, or too few values", LUTBadFormat);
    for (int blue = 0; blue < table.size; ++blue) {
        if (!GoesOn(progress, blue, table.size))
            return Failure("cancelled", LUTCancelled);
        for (int green = 0; green < table.size; ++green)
            for (int red = 0; red < table.size; ++red)
                for (int channel = 0; channel < 3; ++channel)
                    if (!text.Read(table.values[table.IndexOf(red, green, blue) + channel]))
                        return Failure("a value is missing or no number", LUTBadFormat);
    }
    return table;
}

Result<ColorLUT> Parse3dl(Text text, const Progress& progress)
{
    ColorLUT table;
    while (text.SkipBlanks()) {
        const std::string_view line = text.Line();
        if (line.starts_with('#')) {
            const QString comment = QString::fromUtf8(line.substr(1)).trimmed();
            if (const QString label = comment.section(u':', 0, 0);
                label == u"Description" || label == Str(45166, "Description"))
                table.title = comment.section(u':', 1).trimmed();
        } else if (line.find("3DMESH") == std::string_view::npos && line.find("Mesh") == std::string_view::npos) {
            Text levels{line};
            for (int level = 0; levels.Read(level);)
                ++table.size;
            break;
        }
    }
    if (!MakeRoom(table, text))
        return Failure("no table of a size from 2 to 256, or too few values", LUTBadFormat);
    const size_t slice = table.IndexOf(1, 0, 0);
    for (size_t at = 0; at < table.values.size();) {
        if (at % slice == 0 && !GoesOn(progress, int(at / slice), table.size))
            return Failure("cancelled", LUTCancelled);
        text.SkipBlanks();
        Text line{text.Line()};
        if (line.rest.starts_with('#'))
            continue;
        for (int channel = 0, value = 0; channel < 3; ++channel) {
            if (!line.Read(value))
                return Failure("a value is missing or no number", LUTBadFormat);
            table.values[at++] = float(value) / 4095.0f;
        }
    }
    return table;
}

Result<ColorLUT> Read(const QString& path, Result<ColorLUT> (*parse)(Text, const Progress&), const Progress& progress)
{
    const Result<QByteArray> bytes = ReadWholeFile(path, s_largestFile);
    if (!bytes)
        return Failure(bytes.error().message, LUTFileFailed);
    Text text{{bytes->data(), size_t(bytes->size())}};
    if (text.rest.starts_with("\xEF\xBB\xBF"))
        text.rest.remove_prefix(3);
    return parse(text, progress);
}

QByteArray OneLine(const QString& text)
{
    return text.toUtf8().replace('\r', ' ').replace('\n', ' ');
}

// `line` gets the indexes from the slowest to the fastest.
Result<> Write(const QString& path, const ColorLUT& table, const QString& note, const QByteArray& header,
    const std::function<QByteArray(int, int, int)>& line, const Progress& progress)
{
    if (!table.IsValid())
        return Failure("the table is incomplete", LUTBadFormat);
    CFileReplacement file(path);
    Result<> done = file.Open();
    QByteArray text = '#' + OneLine(Str(45165, "Description")) + ": " + OneLine(note) + "\r\n" + header;
    for (int slow = 0; done && slow < table.size; ++slow) {
        if (!GoesOn(progress, slow, table.size))
            return Failure("cancelled", LUTCancelled);
        for (int middle = 0; middle < table.size; ++middle)
            for (int fast = 0; fast < table.size; ++fast)
                text += line(slow, middle, fast) + "\r\n";
        done = file.Write(std::exchange(text, {}));
    }
    if (done)
        done = file.Commit();
    if (!done)
        return Failure(done.error().message, LUTFileFailed);
    return {};
}

} // namespace

ColorLUT ColorLUT::Identity(int size)
{
    ColorLUT table{.size = size};
    for (int red = 0; red < size; ++red)
        for (int green = 0; green < size; ++green)
            for (int blue = 0; blue < size; ++blue)
                for (const int index : {red, green, blue})
                    table.values.push_back(float(index) / float(size - 1));
    return table;
}

Result<ColorLUT> ReadLUTFile(const QString& path, const Progress& progress)
{
    if (path.endsWith(u".cube", Qt::CaseInsensitive))
        return ReadCubeLUT(path, progress);
    if (path.endsWith(u".3dl", Qt::CaseInsensitive))
        return Read3dlLUT(path, progress);
    return Failure("neither .cube nor .3dl", LUTUnknownExtension);
}

Result<ColorLUT> ReadCubeLUT(const QString& path, const Progress& progress)
{
    return Read(path, ParseCube, progress);
}

Result<ColorLUT> Read3dlLUT(const QString& path, const Progress& progress)
{
    return Read(path, Parse3dl, progress);
}

Result<> WriteCubeLUT(const QString& path, const ColorLUT& table, const QString& note, const Progress& progress)
{
    const QByteArray header
        = "TITLE \"" + OneLine(table.title) + "\"\r\n\r\nLUT_3D_SIZE " + QByteArray::number(table.size) + "\r\n";
    const auto line = [&](int blue, int green, int red) -> QByteArray {
        const auto value = [&](int channel) {
            return QByteArray::number(table.values[table.IndexOf(red, green, blue) + channel], 'f', 6);
        };
        return value(0) + ' ' + value(1) + ' ' + value(2);
    };
    return Write(path, table, note, header, line, progress);
}

Result<> Write3dlLUT(const QString& path, const ColorLUT& table, const QString& note, const Progress& progress)
{
    QByteArray header = "#Description: " + OneLine(table.title) + "\r\n";
    for (int level = 0; level < table.size - 1; ++level)
        header += QByteArray::number(level * 1024 / (table.size - 1)) + ' ';
    header += "1023\r\n";
    const auto line = [&](int red, int green, int blue) -> QByteArray {
        const auto value = [&](int channel) {
            return QByteArray::number(
                int(std::clamp(table.values[table.IndexOf(red, green, blue) + channel], 0.0f, 1.0f) * 4095.0f));
        };
        return value(0) + ' ' + value(1) + ' ' + value(2);
    };
    return Write(path, table, note, header, line, progress);
}

QSize ComputeLUTTileGrid(int slices)
{
    const int columns = std::max(1, int(std::ceil(std::sqrt(slices))));
    return {columns, (slices + columns - 1) / columns};
}

} // namespace orv
