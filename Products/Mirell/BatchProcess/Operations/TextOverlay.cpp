// A text on the picture, with its box and the decorations of both.
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Overlays/CBatchTextOverlayEffect.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/UIControls/BlendModeChoice.h"
#include "Common/ZozuDez/Filters/Pages/OverlayRows.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Tools/View/CWatermarkTool.h"
#include "Products/Mirell/BatchProcess/Operations/Operations.h"
#include "Products/Mirell/BatchProcess/Operations/Overlays.h"
#include "Products/Mirell/BatchProcess/Operations/Places.h"

#include <QFontMetricsF>
#include <QMenu>
#include <QPainter>
#include <QPlainTextEdit>

using namespace orv;
using namespace Rows;
using namespace Qt::StringLiterals;
using namespace std::string_literals;

namespace {

constexpr auto s_tab = "@tab", s_size = ".Text.Font@size", s_sizeUnit = ".Text.Font@size-type",
               s_face = ".Text.Font@facename", s_alignment = ".Text.Font@alignment", s_turn = ".Text.Rotate@angle",
               s_border = ".Text.Box.Border@enabled", s_fill = ".Text.Box.Fill@enabled";
enum Tab { TextTab = 1, BoxEffectsTab = 2, TextEffectsTab = 3 };
enum SizeUnit { OfPicture = 11, InPixels = 12 }; // 1024 is the picture's diagonal
constexpr int MostPixels = 2000;                 // of a line
constexpr int FirstAlignment = 2;                // row by row from the top left
constexpr int FirstBlendMode = 4;

struct Edge {
    const char *place, *value;
    Qt::Orientation axis;
    EdgePlace standard;
};
constexpr std::array<Edge, 4> s_edges{{// left, right, top, bottom
    {".Text.Box.Location.Left@offset", ".Text.Box.Location.Left@value", Qt::Horizontal, EdgePlace::PercentFromLeft},
    {".Text.Box.Location.Right@offset", ".Text.Box.Location.Right@value", Qt::Horizontal, EdgePlace::PercentFromRight},
    {".Text.Box.Location.Top@offset", ".Text.Box.Location.Top@value", Qt::Vertical, EdgePlace::Automatic},
    {".Text.Box.Location.Bottom@offset", ".Text.Box.Location.Bottom@value", Qt::Vertical,
        EdgePlace::PercentFromBottom}}};

EdgePlace PlaceOf(const FilterValues& values, const Edge& edge)
{
    return EdgePlace(values.Int(edge.place));
}

double Diagonal(QSize size)
{
    return std::hypot(size.width(), size.height());
}

// In pixels of the whole picture: letters are laid out there, so that lines break alike in a preview.
struct Layout {
    Layout(const FilterValues& values, QSize picture)
        : text(values.Text(TextOverlayKey))
        , turn(values[s_turn] > 0      ? 90
                  : values[s_turn] < 0 ? -90
                                       : 0)
        , alignment(values.Int(s_alignment) - FirstAlignment)
    {
        const int size = values.Int(s_size);
        height = std::max(values.Int(s_sizeUnit) == InPixels ? size : qRound(size * Diagonal(picture) / 1024), 1);
        // The height is that of a line, a font's size that of its letters.
        constexpr int sample = 200;
        font = QFont(values.Text(s_face));
        font.setPixelSize(sample);
        font.setBold(values[".Text.Font@bold"] != 0);
        font.setItalic(values[".Text.Font@italic"] != 0);
        font.setUnderline(values[".Text.Font@underline"] != 0);
        font.setHintingPreference(QFont::PreferNoHinting);
        font.setPixelSize(std::max(qRound(height * sample / QFontMetricsF(font).height()), 1));
        const auto margin = [&](const char* key) { return qRound(values[key] * height / 10); };
        margins = {margin(".Text.Margins@left"), margin(".Text.Margins@top"), margin(".Text.Margins@right"),
            margin(".Text.Margins@bottom")};
    }

    [[nodiscard]] QSize Upright(QSize size) const { return turn == 0 ? size : size.transposed(); }
    [[nodiscard]] QSize Measure(QSize room) const // with the margins
    {
        const QSize inside = Upright(room).shrunkBy(margins).expandedTo({1, 1});
        const QRectF needed
            = QFontMetricsF(font).boundingRect(QRectF({}, QSizeF(inside)), Qt::TextWordWrap | Qt::AlignLeft, text);
        // Rounded up: in half a pixel less, the last word would go to another line.
        return Upright(QSize(qCeil(needed.width()), qCeil(needed.height())).grownBy(margins));
    }

    // What is aligned is the turned text.
    [[nodiscard]] int Flags() const
    {
        int row = alignment / 3, column = alignment % 3;
        if (turn > 0)
            std::tie(row, column) = std::pair(2 - column, row);
        else if (turn < 0)
            std::tie(row, column) = std::pair(column, 2 - row);
        constexpr std::array across{Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight},
            down{Qt::AlignTop, Qt::AlignVCenter, Qt::AlignBottom};
        return Qt::TextWordWrap | across.at(size_t(column)) | down.at(size_t(row));
    }

    void Draw(QPainter& painter, QSize box) const
    {
        if (turn > 0)
            painter.translate(box.width(), 0);
        else if (turn < 0)
            painter.translate(0, box.height());
        painter.rotate(turn);
        painter.setFont(font);
        painter.drawText(QRect({}, Upright(box)).marginsRemoved(margins), Flags(), text);
    }

    QString text;
    int turn, alignment, height = 1;
    QFont font;
    QMargins margins;
};

CDIBPtr Flat(QSize size, const QColor& colour)
{
    const CDIBPtr picture = CDIBFactory::GetInstance()->GetDIB(size.width(), size.height(), 24);
    if (picture)
        IP_Fill(picture, {uint8_t(colour.blue()), uint8_t(colour.green()), uint8_t(colour.red())});
    return picture;
}

CDIBPtr DrawMask(QSize size, const std::function<void(QPainter&)>& draw)
{
    QImage mask(size, QImage::Format_RGB32);
    if (mask.isNull())
        return {};
    mask.fill(Qt::black);
    QPainter painter(&mask);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    painter.setPen(Qt::white);
    draw(painter);
    painter.end();
    return FromQImage(mask.convertToFormat(QImage::Format_Grayscale8));
}

// Decorations

struct EffectSetting {
    const char* attribute = nullptr;
    QString text = {};
    int least = 0, greatest = 0;
};

struct EffectEntry {
    OverlayEffectKind kind;
    const char *element, *word;
    QString text;
    EffectSetting first, second = {};
    const char* angle = nullptr;
    const char* option = nullptr;
    QString optionText = {};
};

const std::array<EffectEntry, 11>& Effects()
{
    using enum OverlayEffectKind;
    static const std::array<EffectEntry, 11> s_effects{{
        {Dauber, "Dauber", "dauber", Str(26830, "Dauber"), {"intensity", Str(26831, "Intensity"), 0, 1000},
            {"frequency", Str(26832, "Frequency"), 0, 1000}},
        {Tiles, "Tiles", "tiles", Str(26959, "Tiles"), {"size", Str(26908, "Size"), 1, 1000},
            {"scatter", Str(26909, "Scatter"), 1, 500}},
        {Blur, "Blur", "blur", Str(26912, "Blur"), {"strength", Str(26746, "Strength"), 1, 100}},
        {Spread, "Spread", "spread", Str(26645, "Spread"), {"distance", Str(26905, "Distance"), 1, 1000}},
        {FurryEdges, "FurryEdges", "furry edges", Str(26766, "Furry edges"),
            {"frequency", Str(26832, "Frequency"), 1, 1000}, {"length", Str(26907, "Length"), 1, 1000}, "angle",
            "outline", Str(26880, "Outline")},
        {Ripple, "Ripple", "ripple", Str(26852, "Ripple"), {"amplitude", Str(26849, "Amplitude"), 1, 25},
            {"wavelength", Str(26850, "Wavelength"), 20, 100}},
        {Shift, "Shift", "shift", Str(26861, "Shift"), {"amount", Str(26723, "Amount"), 1, 600},
            {"width", Str(26841, "Width"), 1, 100}, "angle"},
        {Swirl, "Swirl", "swirl", Str(26821, "Swirl"), {"strength", Str(26746, "Strength"), -150, 150}},
        {Stripes, "Stripes", "stripes", Str(26961, "Stripes"), {"width", Str(26841, "Width"), 1, 100},
            {"opacity", Str(26906, "Opacity"), 1, 99}, "angle"},
        {Pixelate, "Pixelate", "pixelate", Str(26840, "Pixelate"), {"width", Str(26841, "Width"), 1, 30},
            {"height", Str(26842, "Height"), 1, 30}, nullptr, "square", Str(26656, "Square")},
        {Weave, "Weave", "weave", Str(26883, "Weave"), {"strip", Str(26970, "Strip width"), 2, 50},
            {"gap", Str(26971, "Gap"), 2, 1000}},
    }};
    return s_effects;
}

// `group` is ".TextEffects" or ".BoxEffects".
OverlayStyle StyleOf(const FilterValues& values, const std::string& group)
{
    const auto number = [&](const std::string& key) { return values.Int(group + key); };
    CBatchTextOverlayEffect style;
    style.blendMode = number("@BlendMode") - FirstBlendMode;
    style.shadow = {number(".Shadow@enabled") != 0, number(".Shadow@distance"), number(".Shadow@opacity"),
        number(".Shadow@blur"), number(".Shadow@angle")};
    style.bevel = {number(".Bevel@enabled") != 0, number(".Bevel@angle"), number(".Bevel@elevation"),
        number(".Bevel@strength"), number(".Bevel@bevel")};
    style.effects.enabled = number(".Effects@enabled") != 0;
    style.effects.chosen = OverlayEffectKind(number(".Effects@option"));
    for (const EffectEntry& effect : Effects()) {
        const auto setting = [&](const char* attribute) {
            return attribute ? number(".Effects."s + effect.element + '@' + attribute) : 0;
        };
        style.effects.Of(effect.kind) = {effect.kind, setting(effect.first.attribute), setting(effect.second.attribute),
            setting(effect.angle), setting(effect.option) != 0};
    }
    return style.ToStyle();
}

std::vector<FilterRow> DecorationRows(const std::string& group, bool hasShadow)
{
    const auto key = [&](const std::string& place) { return group + place; };
    const FilterRow::Condition shadow = Is(key(".Shadow@enabled"), 1), bevel = Is(key(".Bevel@enabled"), 1),
                               effect = Is(key(".Effects@enabled"), 1);
    CBatchTextOverlayEffect usual;
    std::vector<FilterChoice> effects;
    for (const EffectEntry& entry : Effects())
        effects.push_back({int(entry.kind), entry.text, entry.word});
    std::vector<FilterRow> rows{
        Choice(key("@BlendMode").c_str(), Str(162083, "Blending"), OverlayBlendModes(FirstBlendMode))
            .Default(FirstBlendMode),
        Switch(key(".Shadow@enabled").c_str(), Str(26375, "Drop shadow")).Default(hasShadow),
        Slider(key(".Shadow@distance"), Str(26905, "Distance"), 0, 50).Default(usual.shadow.distance).ShownIf(shadow),
        Slider(key(".Shadow@opacity"), Str(26906, "Opacity"), 1, 100).Default(usual.shadow.opacity).ShownIf(shadow),
        Slider(key(".Shadow@blur"), Str(26912, "Blur"), 1, 100).Default(usual.shadow.blur).ShownIf(shadow),
        Angle(key(".Shadow@angle").c_str()).Default(usual.shadow.angle).ShownIf(shadow),
        Switch(key(".Bevel@enabled").c_str(), Str(26910, "Bevel")),
        Slider(key(".Bevel@bevel"), Str(26841, "Width"), 1, 50).Default(usual.bevel.size).ShownIf(bevel),
        Slider(key(".Bevel@elevation"), Str(26740, "Elevation"), 1, 50).Default(usual.bevel.elevation).ShownIf(bevel),
        Slider(key(".Bevel@strength"), Str(26746, "Strength"), 1, 20).Default(usual.bevel.strength).ShownIf(bevel),
        Angle(key(".Bevel@angle").c_str()).Default(usual.bevel.angle).ShownIf(bevel),
        Switch(key(".Effects@enabled").c_str(), Str(143149, "Effect")),
        Choice(key(".Effects@option").c_str(), Str(143034, "Kind"), effects)
            .Default(int(OverlayEffectKind::Dauber))
            .ShownIf(effect)};
    for (const EffectEntry& entry : Effects()) {
        const std::string place = key(".Effects."s + entry.element + '@');
        const OverlayEffect& standard = usual.effects.Of(entry.kind);
        const FilterRow::Condition isChosen
            = [effect, chosen = Is(key(".Effects@option"), int(entry.kind))](
                  const FilterValues& values) { return effect(values) && chosen(values); };
        for (const auto& [setting, number] :
            {std::pair(&entry.first, standard.first), {&entry.second, standard.second}})
            if (setting->attribute)
                rows.push_back(Slider(place + setting->attribute, setting->text, setting->least, setting->greatest)
                                   .Default(number)
                                   .ShownIf(isChosen));
        if (entry.angle)
            rows.push_back(Angle((place + entry.angle).c_str()).Default(standard.angle).ShownIf(isChosen));
        if (entry.option)
            rows.push_back(Switch((place + entry.option).c_str(), entry.optionText).ShownIf(isChosen));
    }
    return rows;
}

// Lays it on the target, with its shadow. False when that can't be made.
bool Decorate(const CDIBPtr& target, OverlayPicture overlay, const OverlayStyle& style, const QColor& colour,
    int opacity, int shadowOpacity)
{
    if (style.effect.kind != OverlayEffectKind::None)
        if (const CDIBPtr changed = ApplyOverlayEffect(
                overlay.mask, style.effect, {uint8_t(colour.blue()), uint8_t(colour.green()), uint8_t(colour.red())}))
            overlay.mask = changed;
    if (style.bevel.enabled && !ApplyOverlayBevel(overlay, style.bevel))
        return false;
    if (style.shadow.enabled)
        MakeOverlayShadow(overlay, style.shadow)
            .BlendOnto(target, 0, qRound(shadowOpacity * style.shadow.opacity / 100.0));
    return overlay.BlendOnto(target, style.blendMode, opacity);
}

QRect Scaled(const QRect& rect, double scale)
{
    return QTransform::fromScale(scale, scale).mapRect(QRectF(rect)).toRect();
}

bool DrawBox(const BatchOperationCall& call, const CDIBPtr& target, const QRect& box)
{
    const FilterValues& values = call.values;
    const bool isFilled = values[s_fill] != 0, hasBorder = values[s_border] != 0;
    const QColor fill = values.Colour(".Text.Box.Fill.Color"), border = values.Colour(".Text.Box.Border.Color");
    const int shorter = std::min(box.width(), box.height()), room = int(shorter * 0.3 + 0.5); // for what effects move
    const QSize size = box.size().grownBy({room, room, room, room});
    const QRectF outline(QPointF(room, room), QSizeF(box.size()));
    const double thickness = std::max(values[".Text.Box.Border@thickness"] * call.Scale(), 0.5);
    const auto grey = [](double percent) { return QColor::fromRgbF(float(percent), float(percent), float(percent)); };
    const auto draw = [&](QPainter& painter, const QColor& inside, const QColor& line) {
        if (isFilled)
            painter.fillRect(outline, inside);
        painter.setBrush(Qt::NoBrush);
        painter.setPen(QPen(line, thickness, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
        if (hasBorder)
            painter.drawRect(outline);
    };
    const double fillOpacity = values[".Text.Box.Fill@opacity"], borderOpacity = values[".Text.Box.Border@opacity"];
    QImage colours(size, QImage::Format_RGB32);
    if (colours.isNull())
        return false;
    colours.fill(isFilled ? fill : border);
    QPainter painter(&colours);
    draw(painter, fill, border);
    painter.end();
    const OverlayPicture overlay{IP_ConvertPixelFormat(FromQImage(colours), FormatBGR24),
        DrawMask(size, [&](QPainter& mask) { draw(mask, grey(fillOpacity / 100), grey(borderOpacity / 100)); }),
        box.topLeft() - QPoint(room, room)};
    return overlay
        && Decorate(target, overlay, StyleOf(values, ".BoxEffects").Scaled(shorter / 100.0, size), fill, 100,
            qRound(fillOpacity));
}

CDIBPtr AddText(const BatchOperationCall& call)
{
    const Layout layout(call.values, call.fullSize);
    const QRect full = GetTextBox(call.values, call.fullSize), box = Scaled(full, call.Scale());
    const CDIBPtr result = CDIBFactory::GetInstance()->Clone(call.picture);
    if (!result || box.isEmpty())
        return result;
    if ((call.values[s_fill] != 0 || call.values[s_border] != 0) && !DrawBox(call, result, box))
        return {};
    if (layout.text.trimmed().isEmpty())
        return result;
    if (call.progress && !call.progress(1, 2))
        return {};
    const QColor colour = call.values.Colour(".Text.Font.Foreground");
    const int opacity = call.values.Int(".Text.Font@opacity");
    const OverlayPicture letters{Flat(box.size(), colour),
        DrawMask(box.size(),
            [&](QPainter& painter) {
                painter.scale(call.Scale(), call.Scale());
                layout.Draw(painter, full.size());
            }),
        box.topLeft()};
    const OverlayStyle style
        = StyleOf(call.values, ".TextEffects").Scaled(layout.height * call.Scale() / 100, box.size());
    return letters && Decorate(result, letters, style, colour, opacity, opacity) ? result : CDIBPtr();
}

// The page

void ShowInsertMenu(FilterPage& page)
{
    auto* field = page.findChild<QPlainTextEdit*>();
    QMenu menu;
    QObject::connect(menu.addAction(Str(143137, "Insert a field…")), &QAction::triggered, field,
        [&page, field] { field->insertPlainText(page.Host().GetFilterHost().GetHost().PickMetadataFields()); });
    for (const QChar symbol : u"©®™"_s)
        QObject::connect(menu.addAction(QString(symbol)), &QAction::triggered, field,
            [field, symbol] { field->insertPlainText(symbol); });
    menu.exec(QCursor::pos());
    field->setFocus();
}

// What is told in another way stays where it is, and as large.

void ConvertSize(FilterValues& values, const FilterValues& before, QSize picture)
{
    if (values.Int(s_sizeUnit) != before.Int(s_sizeUnit))
        values.Set(s_size,
            values.Int(s_sizeUnit) == InPixels ? before[s_size] * Diagonal(picture) / 1024
                                               : before[s_size] * 1024 / Diagonal(picture));
}

ConvertValues KeepEdge(size_t index)
{
    return [index](FilterValues& values, const FilterValues& before, QSize picture) {
        const Edge& edge = s_edges[index];
        const QRect box = GetTextBox(before, picture);
        const std::array at{box.left(), box.left() + box.width(), box.top(), box.top() + box.height()};
        if (const EdgePlace place = PlaceOf(values, edge); place != EdgePlace::Automatic)
            values.Set(edge.value,
                double(FromPixels(place, at[index], edge.axis == Qt::Horizontal ? picture.width() : picture.height())));
    };
}

// In a large picture, letters have many pixels.
QWidget* MakeSizeSlider(FilterPage& page)
{
    using Line = CMirellSpinControlAndSlider;
    auto* line = new Line(Str(26908, "Size"), {});
    for (const auto signal : {&Line::ValueChanging, &Line::ValueChanged})
        QObject::connect(line, signal, &page, [&page](double value) { page.Change(s_size, value); });
    page.Follow(line, [&page, line] {
        const bool isInPixels = page.Values().Int(s_sizeUnit) == InPixels;
        line->SetRange({1, isInPixels ? double(MostPixels) : 256, 50});
        if (const double value = page.Values()[s_size]; line->GetValue() != value)
            line->SetValue(value);
    });
    return line;
}

// With the metadata of the picture that is seen.
FilterValues FilledIn(const FilterPage& page)
{
    const QString text = page.Values().Text(TextOverlayKey);
    return FilterValues(page.Values())
        .Set(TextOverlayKey, page.Host().GetFilterHost().GetHost().FormatMetadataText(text));
}

void UseTextFrame(FilterPage& page)
{
    auto* tool = page.UseTool<CWatermarkTool>(WatermarkTool);
    if (!tool)
        return;
    page.Follow(tool, [&page, tool] {
        if (const QRect box = GetTextBox(FilledIn(page), page.PictureSize()); box != tool->GetRect())
            tool->SetRect(box);
    });
    QObject::connect(tool, &CWatermarkTool::RectChanged, &page, [&page](const QRect& box) {
        const QString text = page.Values().Text(TextOverlayKey);
        page.Change(PlaceTextBox(FilledIn(page), box, page.PictureSize()).Set(TextOverlayKey, text));
    });
}

} // namespace

std::vector<FilterChoice> OverlayBlendModes(int first)
{
    constexpr std::array words{"normal", "screen", "multiply", "dodge", "burn", "overlay", "difference", "darken",
        "lighten", "hard light", "soft light", "hue", "saturation", "color", "luminosity"};
    std::vector<FilterChoice> modes;
    for (size_t mode = 0; mode < words.size(); ++mode)
        modes.push_back({int(mode) + first, GetBlendModeDisplayName(BlendMode(mode)), words[mode]});
    return modes;
}

QRect GetTextBox(const FilterValues& values, QSize picture)
{
    std::array<int, 4> at{0, picture.width(), 0, picture.height()}; // left, right, top, bottom
    std::array<bool, 4> isAutomatic{};
    for (size_t i = 0; i < at.size(); ++i) {
        const int length = s_edges[i].axis == Qt::Horizontal ? picture.width() : picture.height();
        isAutomatic[i] = PlaceOf(values, s_edges[i]) == EdgePlace::Automatic;
        if (!isAutomatic[i])
            at[i] = ToPixels(PlaceOf(values, s_edges[i]), values.Int(s_edges[i].value), length);
    }
    auto& [left, right, top, bottom] = at;
    right = std::max(right, left + 1);
    bottom = std::max(bottom, top + 1);
    if (std::ranges::any_of(isAutomatic, std::identity())) {
        const QSize needed = Layout(values, picture).Measure({right - left, bottom - top});
        const auto fit = [](int& near, int& far, bool isNearFree, bool isFarFree, int length) {
            if (isNearFree && isFarFree)
                near = (near + far - length) / 2;
            else if (isNearFree)
                near = far - length;
            if (isFarFree)
                far = near + length;
        };
        fit(left, right, isAutomatic[0], isAutomatic[1], needed.width());
        fit(top, bottom, isAutomatic[2], isAutomatic[3], needed.height());
    }
    return {left, top, right - left, bottom - top};
}

FilterValues PlaceTextBox(FilterValues values, const QRect& wanted, QSize picture)
{
    const QRect before = GetTextBox(values, picture);
    const bool isMoved = before.size() == wanted.size();
    const QRect box = isMoved ? ShiftedInside(wanted, {{}, picture}) : wanted;
    const std::array at{box.left(), box.left() + box.width(), box.top(), box.top() + box.height()};
    for (const size_t first : {0, 2}) {
        const Qt::Orientation axis = s_edges[first].axis;
        const int length = axis == Qt::Horizontal ? picture.width() : picture.height();
        const bool isResized = axis == Qt::Horizontal ? box.width() != before.width() : box.height() != before.height();
        // A text that takes the room it needs is held by the edge that is nearer to its side.
        const bool staysFree = !isResized
            && (PlaceOf(values, s_edges[first]) == EdgePlace::Automatic
                || PlaceOf(values, s_edges[first + 1]) == EdgePlace::Automatic);
        const bool holdsFar = length - at[first + 1] < at[first];
        for (const size_t i : {first, first + 1}) {
            const Edge& edge = s_edges[i];
            EdgePlace place = PlaceOf(values, edge);
            if (staysFree && (i == first) == holdsFar)
                place = EdgePlace::Automatic;
            else if (isResized || place == EdgePlace::Automatic)
                place = FromNearerSide(place, axis, at[i], length);
            values.Set(edge.place, double(place));
            if (place != EdgePlace::Automatic)
                values.Set(edge.value, double(FromPixels(place, at[i], length)));
        }
    }
    return values;
}

BatchOperation MakeText()
{
    std::vector<FilterChoice> alignments;
    for (const auto& [word, text] : {std::pair("top-left", Str(143121, "Top left")), {"top", Str(26105, "Top")},
             {"top-right", Str(143122, "Top right")}, {"left", Str(26108, "Left")}, {"center", Str(143123, "Centre")},
             {"right", Str(26107, "Right")}, {"bottomleft", Str(143124, "Bottom left")},
             {"bottom", Str(26106, "Bottom")}, {"bottomright", Str(143125, "Bottom right")}})
        alignments.push_back({FirstAlignment + int(alignments.size()), text, word});

    std::vector<FilterRow> text{Control([](FilterPage& own) { return MakeTextField(own, TextOverlayKey); }),
        StoredText(TextOverlayKey, Str(2227, "Text")), Button(Str(162084, "Insert…"), ShowInsertMenu), FontList(s_face),
        StoredText(s_face, u"Arial"_s), Control(MakeSizeSlider), Stored(s_size, 1, MostPixels).Default(50),
        Colour(".Text.Font.Foreground", Str(26136, "Colour")).Default(0xFFFFFF),
        Slider(".Text.Font@opacity", Str(26906, "Opacity"), 1, 100).Default(100),
        Switch(".Text.Font@bold", Str(143139, "Bold")), Switch(".Text.Font@italic", Str(143140, "Italic")),
        Switch(".Text.Font@underline", Str(143141, "Underlined")),
        Choice(s_alignment, Str(143138, "Align"), alignments).Default(FirstAlignment + 4),
        Choice(s_turn, Str(162001, "Turn"),
            {{90, Str(162005, "90° to the right")}, {-90, Str(162003, "90° to the left")},
                {0, Str(162002, "Not at all")}})
            .Decimals(6)};
    const auto add = [&text](std::vector<FilterRow> rows) { std::ranges::move(rows, std::back_inserter(text)); };
    add(ConvertingChoice(s_sizeUnit, Str(162095, "Size in"),
        {{OfPicture, Str(162085, "Parts of the picture"), "relative"}, {InPixels, Str(162086, "Pixels"), "pixels"}},
        OfPicture, ConvertSize));
    for (size_t i = 0; i < s_edges.size(); ++i) {
        const Edge& edge = s_edges[i];
        const QString name = std::array{Str(162087, "Left edge"), Str(162088, "Right edge"), Str(162089, "Top edge"),
            Str(162090, "Bottom edge")}[i];
        add(ConvertingChoice(edge.place, name,
            EdgePlaceChoices(edge.axis, Str(162091, "As the text needs"), "automatic"), int(edge.standard),
            KeepEdge(i)));
        text.push_back(
            Number(edge.value, {}, -32767, 32767).Default(1).ShownIf([place = edge.place](const FilterValues& values) {
                return values.Int(place) != int(EdgePlace::Automatic);
            }));
    }
    const FilterRow::Condition hasBorder = Is(s_border, 1), isFilled = Is(s_fill, 1);
    add({Switch(s_fill, Str(162092, "Fill the box")),
        Colour(".Text.Box.Fill.Color", Str(26136, "Colour")).Default(0x800040).ShownIf(isFilled),
        Slider(".Text.Box.Fill@opacity", Str(26906, "Opacity"), 1, 100).Default(75).ShownIf(isFilled),
        Switch(s_border, Str(162093, "Frame the box")),
        Colour(".Text.Box.Border.Color", Str(26136, "Colour")).ShownIf(hasBorder),
        Slider(".Text.Box.Border@thickness", Str(26911, "Thickness"), 1, 100).Default(1).ShownIf(hasBorder),
        Slider(".Text.Box.Border@opacity", Str(26906, "Opacity"), 1, 100).Default(100).ShownIf(hasBorder),
        Stored(".Text.Margins@left", 0, 1000).Default(2), Stored(".Text.Margins@right", 0, 1000).Default(2),
        Stored(".Text.Margins@top", 0, 1000).Default(1), Stored(".Text.Margins@bottom", 0, 1000).Default(1)});

    FilterDescription page = DescribeOperation(Str(10635, "Text overlay"),
        Joined({{Choice(s_tab, Str(162094, "Settings of"),
                    {{TextTab, Str(10950, "Text"), "text"}, {TextEffectsTab, Str(10965, "Text effects"), "text effect"},
                        {BoxEffectsTab, Str(10966, "Box effects"), "box effect"}})
                        .Default(TextTab)},
            ShownFor(s_tab, TextTab, text), ShownFor(s_tab, TextEffectsTab, DecorationRows(".TextEffects", true)),
            ShownFor(s_tab, BoxEffectsTab, DecorationRows(".BoxEffects", false))}));
    page.Tool(UseTextFrame);
    return {"TextOverlay", "type", Str(21027, "The text couldn't be added."), std::move(page), AddText, true};
}
