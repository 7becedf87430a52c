// A picture on the picture.
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Filters/Overlays/WatermarkRenderer.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/RegistryStore.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/FitPixmap.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/ZozuDez/Filters/Pages/OverlayRows.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Tools/View/CWatermarkTool.h"
#include "Products/Mirell/BatchProcess/Operations/Operations.h"
#include "Products/Mirell/BatchProcess/Operations/Overlays.h"
#include "Products/Mirell/BatchProcess/Operations/Places.h"

#include <QApplication>
#include <QIcon>
#include <QLabel>
#include <QMenu>
#include <QMouseEvent>
#include <QPushButton>

using namespace orv;
using namespace Rows;
using namespace Qt::StringLiterals;

namespace {

constexpr auto s_tab = "@tab", s_width = ".Misc.Location.Width@value", s_height = ".Misc.Location.Height@value",
               s_usesAlpha = ".Image.ApplyAlphaChannel@status", s_usesColour = ".Image.ApplyTransparency@status",
               s_colour = ".Image.Color", s_keepsShape = ".Image.MaintainAspectRatio@status";
enum Tab { PlaceTab = 1, PictureTab = 2 };

struct Axis {
    const char *place, *value;
    Qt::Orientation orientation;
};
constexpr std::array<Axis, 2> s_axes{
    {{".Misc.Location.Horizontal@option", ".Misc.Location.Horizontal@value", Qt::Horizontal},
        {".Misc.Location.Vertical@option", ".Misc.Location.Vertical@value", Qt::Vertical}}};

QSize MarkSize(const FilterValues& values)
{
    const CDIBPtr mark = LoadWatermark(values.Text(WatermarkPathKey));
    return mark ? mark->GetSize() : QSize(1, 1);
}

CDIBPtr AddWatermark(const BatchOperationCall& call)
{
    const FilterValues& values = call.values;
    CWatermarkParams params;
    params.m_pImage = LoadWatermark(values.Text(WatermarkPathKey));
    if (!params.m_pImage)
        return {};
    params.m_applyAlphaChannel = values[s_usesAlpha] != 0;
    params.m_applyTransparency = values[s_usesColour] != 0;
    params.m_transColor = ColourOf(values, s_colour);
    const QRect full = GetWatermarkPlace(values, params.m_pImage->GetSize(), call.fullSize);
    const QRect place = QTransform::fromScale(call.Scale(), call.Scale()).mapRect(QRectF(full)).toRect();
    const CDIBPtr result = CDIBFactory::GetInstance()->Clone(call.picture);
    const OverlayPicture mark = WatermarkRenderer::Render(params, {place.topLeft(), place.size().expandedTo({1, 1})});
    return mark.BlendOnto(result, values.Int(".Misc@BlendingMode"), values.Int(".Misc@Opacity")) ? result : CDIBPtr();
}

// The last pictures that were used, the newest first.

RegKey SettingsKey()
{
    return {RegRoot::User, uR"(Software\Orv Systems\Mirell Hemlar\250)"_s};
}
constexpr auto s_recentValue = "Watermarks"_L1;
constexpr qsizetype MostRecent = 10;

QStringList GetRecentPictures()
{
    QStringList recent;
    SettingsKey().GetMultiString(s_recentValue, recent);
    return recent;
}

void ChooseFile(FilterPage& page, const QString& path)
{
    const bool isGood = bool(LoadWatermark(path));
    if (path != QLatin1StringView(BuiltInWatermark)) {
        QStringList recent = GetRecentPictures();
        recent.removeAll(path);
        if (isGood)
            recent.prepend(path);
        SettingsKey().SetMultiString(s_recentValue, recent.first(std::min(MostRecent, recent.size())));
    }
    if (!isGood) {
        MirellMessageBox(&page, Str(26988, "This file can't be used as a watermark"));
        return;
    }
    FilterValues values = page.Edited().Set(WatermarkPathKey, path);
    const QSize size = path == QLatin1StringView(BuiltInWatermark) ? QSize(0, 0) : MarkSize(values);
    page.Change(values.Set(s_width, double(size.width())).Set(s_height, double(size.height())));
}

// On a button or in a menu, where “&” alone would mark a key.
QString LabelOf(const QString& path)
{
    return path == QLatin1StringView(BuiltInWatermark) ? Str(162096, "MirellDesk's own")
                                                       : ToDisplayName(GetFileNamePart(path)).replace(u'&', u"&&"_s);
}

void ShowPictureMenu(FilterPage& page)
{
    QMenu menu;
    const QString now = page.Values().Text(WatermarkPathKey);
    QObject::connect(menu.addAction(Str(143131, "Choose…")), &QAction::triggered, &page, [&page, now] {
        const QString path = BrowseForFile(&page,
            {.title = Str(143130, "Choose a watermark"),
                .path = now == QLatin1StringView(BuiltInWatermark) ? QString() : now,
                .folder = GetKnownFolder(KnownFolder::Pictures)});
        if (!path.isEmpty())
            ChooseFile(page, path);
    });
    menu.addSeparator();
    for (const QString& path : GetRecentPictures())
        QObject::connect(
            menu.addAction(LabelOf(path)), &QAction::triggered, &page, [&page, path] { ChooseFile(page, path); });
    const QString own = QString::fromLatin1(BuiltInWatermark);
    QObject::connect(menu.addAction(LabelOf(own)), &QAction::triggered, &page, [&page, own] { ChooseFile(page, own); });
    menu.exec(QCursor::pos());
}

QWidget* MakePictureField(FilterPage& page)
{
    QPushButton* button = PushButton({});
    button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    QObject::connect(button, &QPushButton::clicked, &page, [&page] { ShowPictureMenu(page); });
    page.Follow(button, [&page, button] { button->setText(LabelOf(page.Values().Text(WatermarkPathKey))); });
    return CaptionedRow(Str(143132, "Picture"), button);
}

// The mark in small. A click on one of its colours makes that transparent.
class CMarkThumbnail final : public QLabel {
public:
    explicit CMarkThumbnail(FilterPage& page)
        : m_page(page)
    {
        setAlignment(Qt::AlignCenter);
        setToolTip(Str(162165, "Click on a colour to make it transparent"));
        page.Follow(this, [this, shown = std::optional<QString>()]() mutable {
            if (const QString path = m_page.Values().Text(WatermarkPathKey); std::exchange(shown, path) != path)
                Show(LoadWatermark(path));
        });
    }

protected:
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        const QSize small = pixmap().deviceIndependentSize().toSize();
        const QPoint at = event->position().toPoint() - QPoint(width() - small.width(), height() - small.height()) / 2;
        if (m_mark.isNull() || !QRect({}, small).contains(at))
            return;
        // Of the picture itself: only exactly this colour goes.
        const QColor colour
            = m_mark.pixelColor(at.x() * m_mark.width() / small.width(), at.y() * m_mark.height() / small.height());
        m_page.Change(m_page.Edited().Set(s_usesAlpha, 0.).Set(s_usesColour, 1.).SetColour(s_colour, colour));
    }

private:
    void Show(const CDIBPtr& mark)
    {
        constexpr QSize largest(160, 90);
        m_mark = mark ? ToQImage(mark) : QImage();
        setPixmap(FitPixmap(m_mark, m_mark.size().boundedTo(largest), *this));
    }

    FilterPage& m_page;
    QImage m_mark;
};

// The picture's own proportions, at the width that it has.
void KeepShape(FilterPage& page)
{
    const QSize own = MarkSize(page.Values());
    if (page.Values()[s_keepsShape] != 0 && page.Values()[s_width] > 0)
        page.Change(s_height, page.Values()[s_width] * own.height() / own.width());
}

ConvertValues KeepPlace(size_t index)
{
    return [index](FilterValues& values, const FilterValues& before, QSize picture) {
        const Axis& axis = s_axes[index];
        const auto place = EdgePlace(values.Int(axis.place));
        const QRect mark = GetWatermarkPlace(before, MarkSize(before), picture);
        const bool isAcross = axis.orientation == Qt::Horizontal, isFar = IsFromFarSide(place);
        const int near = isAcross ? mark.left() : mark.top(), length = isAcross ? mark.width() : mark.height();
        if (place != EdgePlace::Automatic)
            values.Set(axis.value,
                double(FromPixels(place, isFar ? near + length : near, isAcross ? picture.width() : picture.height())));
    };
}

void UseFrame(FilterPage& page)
{
    auto* tool = page.UseTool<CWatermarkTool>(WatermarkTool);
    if (!tool)
        return;
    page.Follow(tool, [&page, tool] {
        const QSize own = MarkSize(page.Values());
        tool->KeepProportions(page.Values()[s_keepsShape] * own.width() / own.height());
        if (const QRect place = GetWatermarkPlace(page.Values(), own, page.PictureSize()); place != tool->GetRect())
            tool->SetRect(place);
    });
    QObject::connect(tool, &CWatermarkTool::RectChanged, &page, [&page](const QRect& frame) {
        FilterValues values = page.Edited();
        const QSize picture = page.PictureSize();
        // Only moved, it goes on being as large as suits each picture.
        if (GetWatermarkPlace(values, MarkSize(values), picture).size() != frame.size())
            values.Set(s_width, double(frame.width())).Set(s_height, double(frame.height()));
        for (const Axis& axis : s_axes) {
            const bool isAcross = axis.orientation == Qt::Horizontal;
            const int length = isAcross ? picture.width() : picture.height(),
                      near = isAcross ? frame.left() : frame.top(),
                      far = near + (isAcross ? frame.width() : frame.height());
            const EdgePlace place
                = FromNearerSide(EdgePlace(values.Int(axis.place)), axis.orientation, (near + far) / 2, length);
            values.Set(axis.place, double(place))
                .Set(axis.value, double(FromPixels(place, IsFromFarSide(place) ? far : near, length)));
        }
        page.Change(values);
    });
}

CDIBPtr MakeBuiltInMark()
{
    return FromQImage(QApplication::windowIcon().pixmap(QSize(256, 256), 1).toImage());
}
CDIBPtr s_builtInMark; // made with the table of operations, by the window's thread

} // namespace

CDIBPtr LoadWatermark(const QString& path)
{
    return path == QLatin1StringView(BuiltInWatermark) ? s_builtInMark : LoadPagePicture(path);
}

QRect GetWatermarkPlace(const FilterValues& values, QSize mark, QSize picture)
{
    QSize size(values.Int(s_width), values.Int(s_height));
    if (size.isEmpty()) { // its own; the built-in one suits the picture
        const int fifth = std::max(std::min(picture.width(), picture.height()) / 5, 1);
        size = values.Text(WatermarkPathKey) == QLatin1StringView(BuiltInWatermark) ? QSize(fifth, fifth) : mark;
    }
    if (values.Int(s_keepsShape) != 0 && size != size.boundedTo(picture))
        size = size.scaled(picture, Qt::KeepAspectRatio).expandedTo({1, 1});
    size = size.boundedTo(picture);
    const auto start = [&](const Axis& axis, int length, int room) {
        const auto place = EdgePlace(values.Int(axis.place));
        if (place == EdgePlace::Automatic)
            return (room - length) / 2;
        const int edge = ToPixels(place, values.Int(axis.value), room);
        return std::clamp(IsFromFarSide(place) ? edge - length : edge, 0, room - length);
    };
    return {{start(s_axes[0], size.width(), picture.width()), start(s_axes[1], size.height(), picture.height())}, size};
}

BatchOperation MakeWatermark()
{
    s_builtInMark = MakeBuiltInMark();
    std::vector<FilterRow> place;
    const auto add = [&place](std::vector<FilterRow> rows) { std::ranges::move(rows, std::back_inserter(place)); };
    for (size_t i = 0; i < s_axes.size(); ++i) {
        const Axis& axis = s_axes[i];
        add(ConvertingChoice(axis.place, i == 0 ? Str(26784, "Horizontal") : Str(26785, "Vertical"),
            EdgePlaceChoices(axis.orientation, Str(162097, "In the middle"), "centered"), int(EdgePlace::Automatic),
            KeepPlace(i)));
        add({Number(axis.value, {}, -1, 32767).Default(-1).ShownIf([key = axis.place](const FilterValues& values) {
            return values.Int(key) != int(EdgePlace::Automatic);
        })});
    }
    add({Number(s_width, Str(26956, "Width"), 0, 32767).Then(KeepShape),
        Number(s_height, Str(26842, "Height"), 0, 32767).EnabledIf(Is(s_keepsShape, 0)),
        Hint(Str(162166, "With 0 it has its own size.")),
        Slider(".Misc@Opacity", Str(26906, "Opacity"), 1, 100).Default(100),
        Choice(".Misc@BlendingMode", Str(162083, "Blending"), OverlayBlendModes(0))});

    FilterDescription page = DescribeOperation(Str(10636, "Watermark"),
        Joined({{Choice(s_tab, Str(162094, "Settings of"),
                    {{PictureTab, Str(11000, "Picture"), "image"}, {PlaceTab, Str(11001, "Position"), "misc"}})
                        .Default(PictureTab)},
            ShownFor(s_tab, PictureTab,
                {Control(MakePictureField),
                    Control([](FilterPage& own) -> QWidget* { return new CMarkThumbnail(own); }),
                    StoredText(WatermarkPathKey, QString::fromLatin1(BuiltInWatermark)),
                    PictureComplaint([](const FilterValues& values) {
                        const QString path = values.Text(WatermarkPathKey);
                        return path == QLatin1StringView(BuiltInWatermark) ? QString() : path;
                    }),
                    Switch(s_keepsShape, Str(143133, "Keep the proportions")).Then(KeepShape),
                    Switch(s_usesAlpha, Str(162098, "Use its transparency")).Default(1),
                    Switch(s_usesColour, Str(143134, "Make one colour transparent")),
                    Colour(s_colour, Str(26136, "Colour")).ShownIf(Is(s_usesColour, 1))}),
            ShownFor(s_tab, PlaceTab, place)}));
    page.Tool(UseFrame);
    return {"ImageOverlay", "patch-check", Str(21028, "The watermark couldn't be added."), std::move(page),
        AddWatermark, true};
}
