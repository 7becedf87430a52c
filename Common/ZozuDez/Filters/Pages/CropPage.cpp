// Crop: the frame is drawn in the picture; the page has its numbers.
#include "Common/LayerEngine/BlankPixels.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Geometry.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/CropPlacement.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Filters/Pages/PictureSize.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"
#include "Common/ZozuDez/Session/IFilterCB.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Tools/View/CCropTool.h"
#include "Common/ZozuDez/Tools/View/OwnCropRatios.h"

#include <QComboBox>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QLocale>
#include <QPointer>
#include <QPushButton>
#include <QThreadPool>
#include <QTransform>

namespace orv {

using namespace CropRatio;
using namespace Rows;
using namespace Qt::StringLiterals;

namespace {

using Page = CSliderTabFilterPage;

constexpr QSize Ratios[]{{1, 1}, {3, 2}, {4, 3}, {5, 3}, {5, 4}, {7, 5}, {8, 5},
    {16, 9}}; // from Custom + 1 on; stored texts have the number

FilterValues WithCrop(FilterValues values, const QRect& crop)
{
    return values.Set("RectLeft", double(crop.x()))
        .Set("RectTop", double(crop.y()))
        .Set("RectRight", double(crop.x() + crop.width()))
        .Set("RectBottom", double(crop.y() + crop.height()));
}

// Of this size, made smaller in proportion if it must be, and as near to the point as the picture allows.
QRect FrameAround(QPointF centre, QSizeF wanted, QSize picture)
{
    if (wanted.width() > picture.width() || wanted.height() > picture.height())
        wanted.scale(picture, Qt::KeepAspectRatio);
    const QSize size = wanted.toSize().expandedTo({1, 1}).boundedTo(picture);
    return {{std::clamp(qRound(centre.x() - size.width() / 2.0), 0, picture.width() - size.width()),
                std::clamp(qRound(centre.y() - size.height() / 2.0), 0, picture.height() - size.height())},
        size};
}

// A frame from another picture keeps its distance from the chosen edges; without any, its shape, and its place and size
// in proportion.
QRect CropOn(const FilterValues& values, QSize picture)
{
    const QRectF crop = GetCropFrame(values);
    const QSize before = MeasuredOn(values).isEmpty() ? picture : MeasuredOn(values);
    if (crop.isEmpty())
        return FrameAround(QRectF({}, picture).center(), QSizeF(picture) / 2, picture);
    if (before != picture && GetCropPlacement(values).m_active)
        return FitCropToImage(GetCropParams(values, before), picture);
    const double across = double(picture.width()) / before.width(), down = double(picture.height()) / before.height();
    QSizeF size = crop.size() * std::min(across, down);
    if (before != picture && values.Int("Proportion") == OfPicture) {
        const bool isAlike = (size.width() < size.height()) == (picture.width() < picture.height());
        size = QSizeF(isAlike ? picture : picture.transposed()).scaled(size, Qt::KeepAspectRatioByExpanding);
    }
    return FrameAround({crop.center().x() * across, crop.center().y() * down}, size, picture);
}

// Height by width, lying as the frame does; 0: free.
double KeptRatio(const FilterValues& values)
{
    const int choice = values.Int("Proportion");
    if (choice == Free)
        return 0;
    const QSizeF sides = choice == OfPicture ? QSizeF(MeasuredOn(values))
        : choice == Custom                   ? QSizeF(values["RatioWidth"], values["RatioHeight"])
                                             : QSizeF(Ratios[choice - Custom - 1]);
    const auto [less, more] = std::minmax({sides.width(), sides.height()});
    const double ratio = std::max(less, 0.01) / std::max(more, 0.01);
    const QSize crop = GetCropFrame(values).size();
    return crop.width() >= crop.height() ? ratio : 1 / ratio;
}

void SetCropSize(Page& page, QSizeF size)
{
    page.Change(
        WithCrop(page.Values(), FrameAround(QRectF(GetCropFrame(page.Values())).center(), size, page.PictureSize())));
}

void SpreadCrop(Page& page)
{
    if (const double ratio = KeptRatio(page.Values()); ratio > 0)
        SetCropSize(page, QSizeF(1, ratio) * 100 * LongestSide);
}

// The person's own ratios, and one that only a preset has, are stored by their sides.
QWidget* MakeRatios(Page& page)
{
    auto* list = new QComboBox;
    const auto fill = [list, &page] {
        list->clear();
        list->addItem(Str(143163, "Free"), Free);
        list->addItem(Str(26654, "Original ratio"), OfPicture);
        const auto add = [list](QSize sides, const QVariant& value) {
            const QString name
                = sides.width() == sides.height() ? Str(26656, "Square") : NameCropRatio(sides, QChar(u'×'));
            if (list->findText(name) < 0)
                list->addItem(name, value);
            return list->findText(name);
        };
        for (int number = Custom; const QSize sides : Ratios)
            add(sides, ++number);
        for (const QSize own : GetOwnCropRatios())
            add(own, own);
        const FilterValues& values = page.Values();
        const QSize sides(values.Int("RatioWidth"), values.Int("RatioHeight"));
        list->setCurrentIndex(
            values.Int("Proportion") == Custom ? add(sides, sides) : list->findData(values.Int("Proportion")));
        list->insertSeparator(list->count());
        list->addItem(Str(301082, "Own ratio…"));
        if (!GetOwnCropRatios().empty())
            list->addItem(Str(301083, "Forget my ratios"));
    };
    QObject::connect(list, &QComboBox::activated, &page, [list, fill, &page](int index) {
        QVariant chosen = list->itemData(index);
        if (!chosen.isValid() && list->itemText(index) == Str(301083, "Forget my ratios")) {
            AskToForgetCropRatios(&page);
            return fill();
        }
        if (!chosen.isValid()) {
            const std::optional<QSize> own = AskForCropRatio(&page);
            if (!own)
                return fill();
            chosen = *own;
        }
        FilterValues values = page.Edited();
        if (chosen.typeId() == QMetaType::QSize)
            values.Set("Proportion", double(Custom))
                .Set("RatioWidth", double(chosen.toSize().width()))
                .Set("RatioHeight", double(chosen.toSize().height()));
        else
            values.Set("Proportion", double(chosen.toInt()));
        page.Change(values);
        SpreadCrop(page);
        fill();
    });
    page.Follow(list, [fill, &page, shown = std::optional<std::array<double, 3>>()]() mutable {
        const FilterValues& values = page.Values();
        const std::array now{values["Proportion"], values["RatioWidth"], values["RatioHeight"]};
        if (std::exchange(shown, now) != now)
            fill();
    });
    return CaptionedRow(Str(143164, "Ratio"), list);
}

// A length of the frame, in the unit that is chosen.
QWidget* MakeCropLength(
    Page& page, const QString& caption, int (QRect::*length)() const, const std::function<void(double pixels)>& set)
{
    const auto pixelsPerUnit = [&page] {
        const int units = page.Values().Int("Units");
        return units == 0 ? 1 : page.Values()["DPI"] / UnitsPerInch.at(size_t(units));
    };
    auto* edit = new CMirellNumericEdit({});
    edit->setKeyboardTracking(false); // the first digit alone would shrink the frame to nothing
    page.Follow(edit, [=, &page] {
        edit->SetRules({.greatest = LongestSide * 26.0, .decimals = page.Values().Int("Units") == 0 ? 0 : 2});
        edit->SetValue((GetCropFrame(page.Values()).*length)() / pixelsPerUnit());
    });
    QObject::connect(edit, &CMirellNumericEdit::ValueChanged, &page,
        [set, pixelsPerUnit](double value) { set(value * pixelsPerUnit()); });
    return CaptionedRow(caption, edit);
}

QWidget* MakeCropSide(Page& page, Qt::Orientation axis)
{
    const bool isWidth = axis == Qt::Horizontal;
    const auto set = [isWidth, &page](double pixels) {
        const double side
            = std::clamp<double>(pixels, 1, isWidth ? page.PictureSize().width() : page.PictureSize().height());
        const double ratio = KeptRatio(page.Values());
        const QSizeF old = GetCropFrame(page.Values()).size();
        SetCropSize(page,
            isWidth ? QSizeF(side, ratio > 0 ? side * ratio : old.height())
                    : QSizeF(ratio > 0 ? side / ratio : old.width(), side));
    };
    return isWidth ? MakeCropLength(page, Str(26956, "Width"), &QRect::width, set)
                   : MakeCropLength(page, Str(26842, "Height"), &QRect::height, set);
}

// The frame keeps its size on paper, also after a resolution for which the picture had too few pixels.
QWidget* MakeResolution(Page& page)
{
    auto* edit = new CMirellNumericEdit({.least = 1, .greatest = 10000});
    edit->setKeyboardTracking(false);
    page.Follow(edit, [&page, edit] { edit->SetValue(page.Values()["DPI"]); });
    const auto frame = [&page] { return std::pair(GetCropFrame(page.Values()).size(), page.Values()["DPI"]); };
    QObject::connect(edit, &CMirellNumericEdit::ValueChanged, &page,
        [&page, frame, last = std::pair<QSize, double>(), inches = QSizeF()](double resolution) mutable {
            if (const auto now = frame(); now != last)
                inches = QSizeF(now.first) / now.second;
            page.Change("DPI", resolution);
            SetCropSize(page, inches * resolution);
            last = frame();
        });
    return CaptionedRow(Str(143168, "Pixels per inch"), edit);
}

// The frame keeps its size, and stays in the picture.
void MoveCrop(Page& page, Qt::Orientation axis, double start)
{
    QRect crop = GetCropFrame(page.Values());
    const QSize room = page.PictureSize() - crop.size();
    if (axis == Qt::Horizontal)
        crop.moveLeft(qRound(std::clamp<double>(start, 0, room.width())));
    else
        crop.moveTop(qRound(std::clamp<double>(start, 0, room.height())));
    page.Change(WithCrop(page.Values(), crop));
}

QWidget* MakeCropPlace(Page& page, Qt::Orientation axis)
{
    const auto set = [axis, &page](double pixels) { MoveCrop(page, axis, pixels); };
    return axis == Qt::Horizontal ? MakeCropLength(page, Str(143247, "From the left"), &QRect::x, set)
                                  : MakeCropLength(page, Str(143248, "From the top"), &QRect::y, set);
}

// From the chosen edge of the picture to the chosen part of the frame.
QWidget* MakeDistance(Page& page, Qt::Orientation axis)
{
    const bool isAcross = axis == Qt::Horizontal;
    const char* const mode = isAcross ? "horizontal_mode" : "vertical_mode";
    auto* edit = new CMirellNumericEdit({});
    edit->setKeyboardTracking(false);
    auto* unit = new QComboBox;
    unit->addItems({Str(26658, "Pixels"), u"%"_s});
    unit->setAccessibleName(Str(143167, "Unit"));
    unit->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    QObject::connect(
        unit, &QComboBox::activated, &page, [&page, mode](int index) { page.Change(mode, double(index)); });
    page.Follow(edit, [=, &page] {
        const PositioningPacket place
            = BuildPositioningPacket(GetCropPlacement(page.Values()), GetCropFrame(page.Values()), page.PictureSize());
        const bool inPercent = page.Values()[mode] != 0;
        unit->setCurrentIndex(inPercent);
        edit->SetRules({.greatest = inPercent ? 100.0 : LongestSide, .decimals = inPercent ? 2 : 0});
        edit->SetValue(inPercent ? 100.0 * (isAcross ? place.m_percentH : place.m_percentV)
                                 : (isAcross ? place.m_pixelsH : place.m_pixelsV));
    });
    QObject::connect(edit, &CMirellNumericEdit::ValueChanged, &page, [=, &page](double value) {
        const CRectPositioningParam place = GetAxis(GetCropPlacement(page.Values()), axis);
        const QSize picture = page.PictureSize(), crop = GetCropFrame(page.Values()).size();
        const double whole = isAcross ? picture.width() : picture.height(),
                     length = isAcross ? crop.width() : crop.height();
        const double distance = place.inPercent ? value / 100 * whole : value;
        MoveCrop(page, axis, (place.fromFarEdge ? whole - distance : distance) - length * int(place.reference) / 2);
    });
    auto* box = new QWidget;
    auto* row = new QHBoxLayout(box);
    row->setContentsMargins({});
    row->setSpacing(6);
    row->addWidget(edit, 1);
    row->addWidget(unit, 1);
    QWidget* line = CaptionedRow(Str(26905, "Distance"), box);
    edit->setAccessibleName(Str(26905, "Distance"));
    return line;
}

void AddPlace(FilterDescription& page)
{
    const FilterRow::Condition isAnchored = Is("active", 1);
    page.With({Group(Str(143126, "Place")),
        Control([](Page& own) { return MakeCropPlace(own, Qt::Horizontal); }).ShownIf(Is("active", 0)),
        Control([](Page& own) { return MakeCropPlace(own, Qt::Vertical); }).ShownIf(Is("active", 0)),
        Switch("active", Str(143171, "Keep the distance to an edge"))});
    for (const Qt::Orientation axis : {Qt::Horizontal, Qt::Vertical}) {
        using Edge = AnchorPositioningParams::Edge;
        const bool isAcross = axis == Qt::Horizontal;
        const FilterChoice near{
            int(isAcross ? Edge::Left : Edge::Top), isAcross ? Str(26108, "Left") : Str(26105, "Top")},
            far{int(isAcross ? Edge::Right : Edge::Bottom), isAcross ? Str(26107, "Right") : Str(26106, "Bottom")};
        page.With({Choice(isAcross ? "horizontal_img" : "vertical_img",
                       isAcross ? Str(143249, "Across, from") : Str(143250, "Down, from"), {near, far})
                       .Default(near.value)
                       .ShownIf(isAnchored),
            Choice(isAcross ? "horizontal_wm" : "vertical_wm", Str(143251, "To the frame's"),
                {near, {int(Edge::Centre), Str(46631, "Centre")}, far})
                .Default(near.value)
                .ShownIf(isAnchored),
            Control([axis](Page& own) { return MakeDistance(own, axis); }).ShownIf(isAnchored),
            Stored(isAcross ? "horizontal_mode" : "vertical_mode", 0, 1).Default(1)});
    }
}

// In the format of the edited file, where that can be written.
QWidget* MakeSizeEstimate(Page& page)
{
    QPushButton* button = PushButton({});
    page.Follow(button, [button] { button->setText(Str(143160, "Estimate")); });
    QObject::connect(button, &QPushButton::clicked, &page, [&page, button] {
        const QString extension = page.Host().GetFilterHost().GetHost().GetFileExtension();
        QThreadPool::globalInstance()->start([page = QPointer(&page), button, extension, values = page.Edited(),
                                                 source = page.Pictures().GetSourceImage()] {
            const CDIBPtr cropped = source ? CopyPart(source, CropOn(values, source->GetSize())) : CDIBPtr();
            const PlugInManager& formats = PlugInManager::GetInstance();
            QString format = extension.toUpper();
            QByteArray file;
            if (!cropped
                || (EncodeDIBToBuffer(cropped, formats.GetFormatIdForExtension(extension), file) != PlugInOk
                    && EncodeDIBToBuffer(cropped, FormatId("JPG"), file) != PlugInOk))
                return;
            if (!formats.FindEncoder(formats.GetFormatIdForExtension(extension)))
                format = u"JPEG"_s;
            QMetaObject::invokeMethod(qApp, [=, bytes = file.size()] {
                if (page && page->Values() == values)
                    button->setText(Str(143161, "About %1 as %2")
                                        .arg(QLocale().formattedDataSize(bytes, 1, QLocale::DataSizeSIFormat), format));
            });
        });
    });
    return CaptionedRow(Str(143162, "File size"), button);
}

void UseCropFrame(Page& page)
{
    auto* tool = page.UseTool<CCropTool>(CropTool);
    if (!tool)
        return;
    if (tool->IsFromSelection())
        page.Change(WithCrop(page.Values(), tool->GetCropRect()));
    page.Follow(tool, [&page, tool] {
        if (tool->GetCropRect() != GetCropFrame(page.Values()))
            tool->SetCropRect(GetCropFrame(page.Values()));
        if (!QGuiApplication::mouseButtons()) // a frame doesn't turn while it is dragged
            tool->SetAspectRatio(KeptRatio(page.Values()));
        tool->SetOutsideBrightness(page.Values().Int("OutsideBrightness"));
        tool->SetPlacement(GetCropPlacement(page.Values()));
    });
    QObject::connect(tool, &CCropTool::RectChanged, &page,
        [&page](const QRect& crop) { page.Change(WithCrop(page.Values(), crop)); });
    QObject::connect(tool, &CCropTool::PlacementChanged, &page, [&page](const PositioningPacket& place) {
        page.Change(page.Edited()
                        .Set("horizontal_img", double(place.m_imageEdgeH))
                        .Set("horizontal_wm", double(place.m_rectEdgeH))
                        .Set("horizontal_mode", double(place.m_measureModeH))
                        .Set("vertical_img", double(place.m_imageEdgeV))
                        .Set("vertical_wm", double(place.m_rectEdgeV))
                        .Set("vertical_mode", double(place.m_measureModeV)));
    });
    QObject::connect(tool, &CCropTool::ApplyRequested, &page, [&page] { page.Host().RequestDone(); });
}

CDIBPtr RenderCrop(const FilterCall& call)
{
    auto params = call.Make<CCropParams>();
    const QSize source = call.source->GetSize(), full = call.info.fullSize;
    params.m_cropRect
        = QTransform::fromScale(double(source.width()) / full.width(), double(source.height()) / full.height())
              .mapRect(QRectF(CropOn(call.values, full)))
              .toRect()
        & call.source->GetRect();
    return WithResolution(
        CCrop().Apply(call.source, params), call, call.values.Int("Units") != 0 ? call.values["DPI"] : 0);
}

} // namespace

void DescribeCrop(FilterDescriptions& pages)
{
    FilterDescription& page
        = pages.Add("CROP", 103, "Crop", Str(8206, "Crop"))
              .MovesPixels()
              .Tool(UseCropFrame)
              .With({Control(MakeRatios), Stored("Proportion", 0, int(Custom) + int(std::size(Ratios))),
                  Stored("RatioWidth", 1, MostCropRatio).Default(21),
                  Stored("RatioHeight", 1, MostCropRatio).Default(9),
                  Control([](Page& own) { return MakeCropSide(own, Qt::Horizontal); }),
                  Control([](Page& own) { return MakeCropSide(own, Qt::Vertical); }),
                  Button(Str(26117, "Swap width and height"),
                      [](Page& own) { SetCropSize(own, GetCropFrame(own.Values()).size().transposed()); }),
                  Options("Units", Str(143167, "Unit"),
                      {Str(26658, "Pixels"), Str(26659, "Inches"), Str(26660, "Centimetres"),
                          Str(26661, "Millimetres")}),
                  Control(MakeResolution).ShownIf(IsSet({"Units"})), Stored("DPI", 1, 10000).Default(300),
                  Control(MakeSizeEstimate), Stored("RectLeft", 0, 1e6), Stored("RectTop", 0, 1e6),
                  Stored("RectRight", 0, 1e6), Stored("RectBottom", 0, 1e6), Stored("image_width", 0, 1e6),
                  Stored("image_height", 0, 1e6)});
    AddPlace(page);
    page.With({Group(Str(143169, "View")),
        Slider("OutsideBrightness", Str(143170, "Outside"), -50, 0).Default(-30).Remembered()});
    page.info.traits.previewsItself = true;
    page.fitToPicture = [](FilterValues& values, QSize picture) {
        const bool isAll = GetCropFrame(values) == QRect({}, MeasuredOn(values));
        values = WithCrop(values, CropOn(values, picture));
        if (!isAll && values["active"] != 0 && GetCropFrame(values) == QRect({}, picture))
            values.Set("Proportion", double(Free)); // the edges left no room for the frame
        SetMeasuredOn(values, picture);
    };
    page.geometry = [](const FilterValues& values, QSize size) {
        const QRect crop = CropOn(values, size);
        return QTransform::fromTranslate(-crop.x(), -crop.y());
    };
    page.render = RenderCrop;
}

} // namespace orv
