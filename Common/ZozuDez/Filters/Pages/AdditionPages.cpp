// Pages that add something to a picture: text, watermark, border, vignette and tilt-shift.
#include "Common/PImage/Blend/BlendMode.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Effects/PlaneFilters.h"
#include "Common/PImage/Filters/Blur/CTiltShift.h"
#include "Common/PImage/Filters/Colour/CDifference.h"
#include "Common/PImage/Filters/FilterPictures.h"
#include "Common/PImage/Filters/Frames/CBorder.h"
#include "Common/PImage/Filters/Frames/CVignette.h"
#include "Common/PImage/Filters/Geometry/CExpandImage.h"
#include "Common/PImage/Filters/Overlays/CBatchTextOverlayEffect.h"
#include "Common/PImage/Filters/Overlays/CTextParams.h"
#include "Common/PImage/Filters/Overlays/CWatermarkParams.h"
#include "Common/PImage/Filters/Overlays/OverlayEffects.h"
#include "Common/PImage/Filters/Overlays/TextRenderer.h"
#include "Common/PImage/Filters/Overlays/WatermarkRenderer.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/BlendModeChoice.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/OverlayRows.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Filters/Pages/PageWork.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"
#include "Common/ZozuDez/Session/IEditTool.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Tools/View/CTiltShiftTool.h"
#include "Common/ZozuDez/Tools/View/CWatermarkTool.h"

#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QFileInfo>
#include <QIcon>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QSizePolicy>
#include <QThreadPool>
#include <QTimer>
#include <QTransform>

namespace orv {

using namespace Rows;
using namespace Qt::StringLiterals;

namespace {

using Page = CSliderTabFilterPage;

// The frame of a text or a watermark. It is told in shares of the picture, so that a preset fits any other.

constexpr int Unanchored = -1;

QRect PlaceOf(const FilterValues& values, QSize picture)
{
    const double shorter = std::min(picture.width(), picture.height());
    const QSize size
        = (QSizeF(values["FrameWidth"], values["FrameHeight"]) * shorter / 100).toSize().expandedTo({1, 1});
    const int anchor = values.Int("Anchor");
    if (anchor == Unanchored)
        return {{qRound(values["CentreX"] * picture.width() - size.width() / 2.0),
                    qRound(values["CentreY"] * picture.height() - size.height() / 2.0)},
            size};
    const int across = qRound(values["MarginAcross"] / 100 * shorter),
              down = qRound(values["MarginDown"] / 100 * shorter);
    const QSize room = picture - size - 2 * QSize(across, down);
    return {{across + room.width() * (anchor % 3) / 2, down + room.height() * (anchor / 3) / 2}, size};
}

FilterRow::Action UseFrame(ViewToolKind kind)
{
    return [kind](Page& page) {
        auto* tool = page.UseTool<CWatermarkTool>(kind);
        if (!tool)
            return;
        const auto placeAt = [&page](const QRectF& frame) {
            const QSizeF picture = page.PictureSize(),
                         size = frame.size() * 100 / std::min(picture.width(), picture.height());
            page.Change(page.Edited()
                            .Set("Anchor", double(Unanchored))
                            .Set("FrameWidth", size.width())
                            .Set("FrameHeight", size.height())
                            .Set("CentreX", frame.center().x() / picture.width())
                            .Set("CentreY", frame.center().y() / picture.height()));
        };
        // A text goes where something is selected, once the last used settings are there.
        if (const auto* text = dynamic_cast<CBubbleTextTool*>(tool); text && text->IsFromSelection())
            QTimer::singleShot(0, &page, [placeAt, selected = text->GetRect()] { placeAt(selected); });
        page.Follow(tool, [&page, tool] {
            const FilterValues& values = page.Values();
            tool->KeepProportions(values["ConstrainAspect"] * values["AspectRatio"]);
            if (const QRect place = PlaceOf(values, page.PictureSize()); place != tool->GetRect())
                tool->SetRect(place);
        });
        QObject::connect(tool, &CWatermarkTool::RectChanged, &page, placeAt);
    };
}

void KeepShape(Page& page)
{
    if (page.Values()["ConstrainAspect"] != 0)
        page.Change("FrameHeight", page.Values()["FrameWidth"] / page.Values()["AspectRatio"]);
}

void AddPlacing(FilterDescription& page, int anchor, QSize percent)
{
    std::vector<FilterChoice> places{{Unanchored, Str(143120, "Where it is dragged")}}, modes;
    for (const QString& place : {Str(143121, "Top left"), Str(26105, "Top"), Str(143122, "Top right"),
             Str(26108, "Left"), Str(143123, "Centre"), Str(26107, "Right"), Str(143124, "Bottom left"),
             Str(26106, "Bottom"), Str(143125, "Bottom right")})
        places.push_back({int(places.size()) - 1, place});
    for (int mode = 0; mode < LayerBlendModeCount; ++mode)
        modes.push_back({mode, GetBlendModeDisplayName(BlendMode(mode))});
    page.info.traits = {.ignoresSelection = true};
    page.With({Group(Str(143126, "Place")), Choice("Anchor", Str(143065, "Position"), places).Field("").Default(anchor),
        Slider("MarginAcross", Str(143244, "Side margin"), 0, 50)
            .Field("")
            .Decimals(1)
            .Default(3)
            .EnabledIf(IsAny("Anchor", {0, 2, 3, 5, 6, 8})),
        Slider("MarginDown", Str(143245, "Top, bottom"), 0, 50)
            .Field("")
            .Decimals(1)
            .Default(3)
            .EnabledIf(IsAny("Anchor", {0, 1, 2, 6, 7, 8})),
        Slider("FrameWidth", Str(26956, "Width"), 1, 300)
            .Field("")
            .Decimals(2)
            .Default(percent.width())
            .Then(KeepShape),
        Slider("FrameHeight", Str(26842, "Height"), 0.5, 300)
            .Field("")
            .Decimals(2)
            .Default(percent.height())
            .EnabledIf(Is("ConstrainAspect", 0)),
        Stored("CentreX", -1, 2, 6).Default(0.5), Stored("CentreY", -1, 2, 6).Default(0.5),
        Group(Str(143127, "Blending")), Choice("BlendMode", Str(143128, "Mode"), modes),
        Slider("Opacity", Str(26906, "Opacity"), 0, 100),
        Switch("AddAsNewLayer", Str(143129, "Add as a new layer")).Field("")});
}

template<typename Params>
void SetPlace(Params& params, const FilterCall& call)
{
    params.m_originalRect = {{}, call.info.fullSize};
    params.m_imageRect = PlaceOf(call.values, call.info.fullSize);
    if (call.values["AddAsNewLayer"] != 0) { // these two are the layer's then
        params.m_opacity = 100;
        params.m_blendMode = 0;
    }
}

// Watermark

constexpr auto RecentValue = "Watermarks"_L1;

RegKey WatermarkKey()
{
    return {RegRoot::User, uR"(Software\Orv Systems\Mirell Hemlar\250)"_s};
}

QString WatermarkPath(const FilterValues& values)
{
    return values.Text("Filename");
}

// The last ones, the newest first.
QStringList RecentWatermarks()
{
    QStringList paths;
    (void)WatermarkKey().GetMultiString(RecentValue, paths);
    return paths;
}

void TakeWatermark(Page& page, const QString& path)
{
    UsePagePicture(page, path, [&page, path](const CDIBPtr& mark) {
        FilterValues values = page.Edited().Set("Filename", path);
        if (mark)
            values.Set("AspectRatio", double(mark->GetWidth()) / mark->GetHeight());
        if (path != ProgramIconPath) {
            QStringList recent = RecentWatermarks();
            recent.removeAll(path);
            if (mark)
                recent.prepend(path);
            (void)WatermarkKey().SetMultiString(RecentValue, recent.mid(0, 10));
        }
        page.Change(values);
        KeepShape(page);
    });
}

QString WatermarkName(const QString& path)
{
    return path == ProgramIconPath ? Str(143260, "The program's icon") : QFileInfo(path).fileName();
}

void ChooseWatermark(Page& page)
{
    const QString used = WatermarkPath(page.Values());
    const QString path = BrowseForFile(&page,
        {.title = Str(143130, "Choose a watermark"),
            .path = used == ProgramIconPath ? QString() : used,
            .folder = GetKnownFolder(KnownFolder::Pictures)});
    if (!path.isEmpty())
        TakeWatermark(page, path);
}

QWidget* MakeRecentWatermarks(Page& page)
{
    auto* list = new QComboBox;
    QObject::connect(list, &QComboBox::activated, &page,
        [&page, list](int item) { TakeWatermark(page, list->itemData(item).toString()); });
    page.Follow(list, [&page, list, shown = std::optional<QString>()]() mutable {
        const QString path = WatermarkPath(page.Values());
        if (std::exchange(shown, path) == path)
            return;
        list->clear();
        for (const QString& recent : RecentWatermarks()) {
            list->addItem(QFileInfo(recent).fileName(), recent);
            list->setItemData(list->count() - 1, recent, Qt::ToolTipRole);
        }
        list->addItem(WatermarkName(ProgramIconPath), QString(ProgramIconPath));
        list->setCurrentIndex(list->findData(path));
    });
    return CaptionedRow(Str(143246, "Used lately"), list);
}

void DescribeWatermark(FilterDescriptions& pages)
{
    FilterDescription& page
        = pages.Add("WATERMARK", 87, "Watermark", Str(26986, "Watermark"))
              .Tool(UseFrame(WatermarkTool))
              .Runs(KindOf<WatermarkRenderer, CWatermarkParams>([](CWatermarkParams& params, const FilterCall& call) {
                  SetPlace(params, call);
                  params.m_pImage = LoadPagePicture(WatermarkPath(call.values));
                  params.m_applyAlphaChannel = !params.m_applyTransparency;
              }))
              .With({Control([](Page& own) {
                         QPushButton* button = PushButton({});
                         button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
                         QObject::connect(button, &QPushButton::clicked, &own, [&own] { ChooseWatermark(own); });
                         own.Follow(button, [&own, button] {
                             const QString name = WatermarkName(WatermarkPath(own.Values()));
                             button->setText(name.isEmpty() ? Str(143131, "Choose…") : name);
                         });
                         return CaptionedRow(Str(143132, "Picture"), button);
                     }),
                  Control(MakeRecentWatermarks), PictureComplaint(WatermarkPath),
                  PictureToPickFrom(WatermarkPath,
                      [](Page& own, const QColor& colour) {
                          own.Change(own.Edited().Set("ApplyTransparency", 1.0).SetColour("TransColor", colour));
                      }),
                  StoredText("Filename", ProgramIconPath), Stored("AspectRatio", 0.001, 1000, 6).Default(1),
                  Switch("ConstrainAspect", Str(143133, "Keep the proportions")).Default(1).Then(KeepShape),
                  Switch("ApplyTransparency", Str(143134, "Make one colour transparent")),
                  Colour("TransColor", Str(26136, "Colour")).Default(0xFFFFFF).ShownIf(Is("ApplyTransparency", 1))});
    AddPlacing(page, 8, {25, 25});
    page.hasEffect = [](const FilterValues& values) { return HasPagePicture(WatermarkPath(values)); };
}

// Text

QWidget* MakeOwnText(Page& page)
{
    QPlainTextEdit* field = MakeTextField(page, "Text");
    QTimer::singleShot(0, field, [field] { // once it is in the panel
        field->setFocus();
        field->selectAll(); // the last text: what is typed now takes its place
    });
    page.Follow(field, [&page] { // its fields are those of this picture, also when it comes from a preset
        const QString text = page.Values().Text("Text");
        QString filled = page.Host().GetFilterHost().GetHost().FormatMetadataText(text);
        if (filled.isEmpty() && !text.isEmpty())
            filled = u" "_s; // without one, the names of the fields are drawn
        if (filled != page.Values().Text("FilledText"))
            page.Change("FilledText", filled);
    });
    return field;
}

void SetText(CTextParams& params, const FilterCall& call)
{
    const FilterValues& values = call.values;
    SetPlace(params, call);
    params.m_text = values.Text("Text");
    if (const QString filled = values.Text("FilledText"); !filled.isEmpty())
        params.m_auxText = filled;
    params.m_fontName = values.Text("FontName");
    const double height
        = values["LetterHeight"] / 100 * std::min(call.info.fullSize.width(), call.info.fullSize.height());
    const auto ofLetters = [&](const char* key) { return values[key] / 100 * height; };
    params.m_fontSize = std::max(qRound(height), 1);
    params.m_borderWidth = qCeil(ofLetters("OutlineWidth"));
    params.m_shadowBlur = qRound(ofLetters("ShadowSoftness"));
    const double radians = qDegreesToRadians(values["ShadowAngle"]);
    params.m_shadowXOffset = qRound(std::cos(radians) * ofLetters("ShadowDistance"));
    params.m_shadowYOffset = qRound(std::sin(radians) * ofLetters("ShadowDistance"));
}

void DescribeText(FilterDescriptions& pages)
{
    const FilterRow::Condition bubble = Is("ApplyBubbleText", 1), shadow = Is("ApplyDropShadow", 1),
                               bevel = Is("ApplyBevel", 1), effect = Is("ApplyEffect", 1);
    std::vector<FilterChoice> effects;
    for (const QString& name : {Str(8146, "Dauber"), Str(26959, "Tiles"), Str(8224, "Blur"), Str(26645, "Spread"),
             Str(8175, "Furry edges"), Str(8164, "Ripple"), Str(8188, "Shift"), Str(8169, "Swirl"),
             Str(26961, "Stripes"), Str(8184, "Pixelate"), Str(8193, "Weave")})
        effects.push_back({int(effects.size()) + 1, name});
    FilterDescription& page
        = pages.Add("BUBBLETEXT", 110, "BubbleText", Str(8902, "Text"))
              .Tool(UseFrame(BubbleTextTool))
              .Runs(KindOf<TextRenderer>(SetText))
              .With({Group(Str(8902, "Text")), Control(MakeOwnText), StoredText("Text"), StoredText("FilledText"),
                  StoredText("FontName"),
                  Button(Str(143137, "Insert a field…"),
                      [](Page& own) {
                          own.Change("Text",
                              own.Values().Text("Text") + own.Host().GetFilterHost().GetHost().PickMetadataFields());
                      }),
                  FontList("FontName"),
                  Slider("LetterHeight", Str(26393, "Size"), 0.5, 50)
                      .Field("")
                      .Decimals(1)
                      .Default(8)
                      .EnabledIf(Is("FitToRect", 0)),
                  Colour("TextColor", Str(26136, "Colour")).Default(0xFFFFFF),
                  Options("Justification", Str(143138, "Align"),
                      {Str(26108, "Left"), Str(143123, "Centre"), Str(26107, "Right")}),
                  Switch("Bold", Str(143139, "Bold")), Switch("Italics", Str(143140, "Italic")),
                  Switch("Underline", Str(143141, "Underlined")),
                  Switch("FitToRect", Str(143142, "Stretch to fill the frame")), Group(Str(143143, "Style")),
                  Switch("ApplyBubbleText", Str(143144, "Bubble")),
                  Choice("TextStyle", Str(143050, "Shape"),
                      {{0, Str(143145, "Speech")}, {2, Str(143146, "Thought")}, {1, Str(143147, "Box")}})
                      .ShownIf(bubble),
                  Colour("Bubble", Str(8214, "Fill")).Default(0x404040).ShownIf(bubble),
                  Colour("Border", Str(26880, "Outline")).Default(0xFFFFFF).ShownIf(bubble),
                  Slider("OutlineWidth", Str(26911, "Thickness"), 0, 50).Field("").Default(5).ShownIf(bubble),
                  Slider("StemLength", Str(143148, "Stem"), 0, 10).ShownIf(bubble),
                  Angle().Default(240).ShownIf(bubble), Switch("ApplyDropShadow", Str(26375, "Drop shadow")),
                  Slider("ShadowDistance", Str(26905, "Distance"), 0, 100).Field("").Default(6).ShownIf(shadow),
                  Slider("ShadowSoftness", Str(8224, "Blur"), 0, 100).Field("").Default(10).ShownIf(shadow),
                  Slider("ShadowOpacity", Str(26906, "Opacity"), 0, 100).Default(70).ShownIf(shadow),
                  Angle("ShadowAngle").Field("").Default(315).ShownIf(shadow),
                  Switch("ApplyBevel", Str(26910, "Bevel")),
                  Slider("BevelElevation", Str(26740, "Elevation"), 0, 90).ShownIf(bevel),
                  Slider("BevelWeight", Str(28105, "Strength"), 1, 100).ShownIf(bevel),
                  Angle("BevelAngle").Default(135).ShownIf(bevel), Switch("ApplyEffect", Str(143149, "Effect")),
                  Choice("Effect", Str(143034, "Kind"), effects).ShownIf(effect).Then([](Page& own) {
                      const OverlayEffect usual
                          = BatchOverlayEffects().Of(OverlayEffectKind(own.Values().Int("Effect")));
                      own.Change(own.Edited()
                                     .Set("EffectSetting1", double(usual.first))
                                     .Set("EffectSetting2", double(usual.second))
                                     .Set("EffectAngle", double(usual.angle)));
                  }),
                  Slider("EffectSetting1", Str(26723, "Amount"), 1, 1000).Default(20).ShownIf(effect),
                  Slider("EffectSetting2", Str(26819, "Detail"), 0, 1000).ShownIf(effect),
                  Angle("EffectAngle").ShownIf(effect)});
    AddPlacing(page, 4, {90, 30});
    page.hasEffect = [](const FilterValues& values) {
        return !values.Text("Text").trimmed().isEmpty() || values["ApplyBubbleText"] != 0;
    };
}

// Border

// Settings hold only the name of a file in the folder.
QString FileIn(const QString& folder, const QString& setting)
{
    const QString name = QFileInfo(setting).fileName();
    return name.isEmpty() ? name : QDir(folder).filePath(name);
}

// These are the program's own files. One after the other: the page that opens needs the other cores.
void ShowPicturesIn(QComboBox* list, const QString& folder)
{
    QStringList paths;
    for (int index = 1; index < list->count(); ++index)
        paths << QDir(folder).filePath(list->itemData(index).toString());
    QThreadPool::globalInstance()->start([list = QPointer(list), paths] {
        for (int index = 1; const QString& path : paths)
            QMetaObject::invokeMethod(qApp,
                [list, index = index++,
                    small = QImage(path).scaled(96, 96, Qt::KeepAspectRatio, Qt::SmoothTransformation)] {
                    if (list)
                        list->setItemIcon(index, QPixmap::fromImage(small));
                });
    });
}

FilterRow PictureChoice(QString (*folder)(), const char* key, const QString& caption, const QString& none)
{
    return Control([=](Page& page) {
        auto* list = new QComboBox;
        list->addItem(none, QString());
        for (const QFileInfo& file : QDir(folder()).entryInfoList(QDir::Files, QDir::Name))
            list->addItem(file.completeBaseName(), file.fileName());
        ShowPicturesIn(list, folder());
        list->view()->setIconSize({48, 48});
        QObject::connect(list, &QComboBox::activated, &page,
            [&page, list, key] { page.Change(key, list->currentData().toString()); });
        page.Follow(list, [&page, list, key] {
            list->setCurrentIndex(page.Values().Text(key).isEmpty() ? 0 : list->findData(page.Values().Text(key)));
        });
        return CaptionedRow(caption, list);
    });
}

constexpr std::array MarginKeys{"TopMargin", "BottomMargin", "LeftMargin", "RightMargin"};

CBorderParams BorderOf(const FilterValues& values)
{
    CBorderParams params;
    FindFilterDescription("Border")->SetFields(values, params);
    if (values["SameMargins"] != 0)
        for (const char* key : MarginKeys)
            params.SetNumber(key, values["Size"]);
    return params;
}

CDIBPtr RenderBorder(const FilterCall& call)
{
    CBorderParams params = BorderOf(call.values);
    if (call.info.subject == FilterRenderInfo::Subject::Layer) {
        params.m_pTextureDIB = LoadPagePicture(GetBorderTexturePath(call.values.Text("Texture")));
        params.m_pEdgeDIB = LoadPagePicture(GetBorderEdgePath(call.values.Text("Edge")));
    }
    return ApplyBorder(params, call.source, call.info);
}

void DescribeBorder(FilterDescriptions& pages)
{
    const FilterRow::Condition apart = Is("SameMargins", 0), shadow = Is("BorderMode", 1), bevel = Is("BorderMode", 2);
    FilterDescription& page
        = pages.Add("BORDERS", 105, "Border", Str(143118, "Border"))
              .MovesPixels()
              .Runs(KindOf<CBorder, CBorderParams>())
              .Preset(Str(143150, "Instant print"), {{"SameMargins", 0}, {"BottomMargin", 650}})
              .Preset(Str(143151, "Thin black"), {{"Size", 30}, {"Background", 0}})
              .With({Group(Str(143118, "Border")),
                  Colour("Background", Str(26136, "Colour")).EnabledIf([](const FilterValues& values) {
                      return values.Text("Texture").isEmpty();
                  }),
                  PictureChoice(BorderTexturesFolder, "Texture", Str(143152, "Texture"), Str(143153, "None")),
                  StoredText("Texture"), PictureComplaint([](const FilterValues& values) {
                      return GetBorderTexturePath(values.Text("Texture"));
                  }),
                  Switch("SameMargins", Str(143154, "The same on all sides")).Field("").Default(1),
                  Slider("Size", Str(26393, "Size"), 0, 1000).Field("").Default(200).ShownIf(Is("SameMargins", 1)),
                  Slider("TopMargin", Str(26105, "Top"), 0, 1000).ShownIf(apart),
                  Slider("BottomMargin", Str(26106, "Bottom"), 0, 1000).ShownIf(apart),
                  Slider("LeftMargin", Str(26108, "Left"), 0, 1000).ShownIf(apart),
                  Slider("RightMargin", Str(26107, "Right"), 0, 1000).ShownIf(apart), Group(Str(143155, "Edge")),
                  PictureChoice(BorderEdgesFolder, "Edge", Str(143050, "Shape"), Str(143156, "Straight")),
                  StoredText("Edge"),
                  PictureComplaint([](const FilterValues& values) { return GetBorderEdgePath(values.Text("Edge")); }),
                  Slider("EdgeBlur", Str(8224, "Blur"), 0, 100),
                  Options("BorderMode", Str(143149, "Effect"),
                      {Str(143153, "None"), Str(26375, "Drop shadow"), Str(26910, "Bevel")}),
                  Slider("DropShadowBlur", Str(143157, "Softness"), 0, 100).ShownIf(shadow),
                  Slider("DropShadowOpacity", Str(26906, "Opacity"), 0, 100).ShownIf(shadow),
                  Slider("BevelSize", Str(26956, "Width"), 1, 100).ShownIf(bevel),
                  Slider("BevelStrength", Str(28105, "Strength"), 0, 100).ShownIf(bevel),
                  Switch("ColoredBevel", Str(143158, "In the border's colour")).ShownIf(bevel),
                  Slider("DropShadowDistance", Str(26905, "Distance"), 0, 100).Percent().ShownIf(IsSet({"BorderMode"})),
                  Angle("DropShadowAngle").ShownIf(IsSet({"BorderMode"}))});
    page.info.startsAfresh = false;
    page.render = RenderBorder;
    page.geometry = [](const FilterValues& values, QSize size) {
        const QMargins margins = CBorder::GetMargins(size, BorderOf(values));
        return QTransform::fromTranslate(margins.left(), margins.top());
    };
}

// Vignette

void SetVignetteStrength(CVignetteParams& params, const FilterCall& call)
{
    using enum VignetteBackground;
    const int percent = call.values.Int("Strength");
    // As far as the effect's own page goes.
    const int most = params.m_operation == Pixelate || params.m_operation == Ripple ? 100
        : params.m_operation == Old                                                 ? 255
        : params.m_operation == RadialBlur                                          ? 180
                                                                                    : 1000;
    params.m_setting1 = params.m_operation == Blur ? VignetteBlurInPixels(percent, call.info.fullSize)
                                                   : std::max(most * percent / 100, 1);
}

void DescribeVignette(FilterDescriptions& pages)
{
    using enum VignetteBackground;
    pages.Add("BORDERS", 106, "Vignette", Str(8230, "Vignette"))
        .Runs(KindOf<CVignette>(SetVignetteStrength))
        .Tool(PickCentre)
        .Preset(Str(143096, "White oval"), {{"Color", 0xFFFFFF}, {"ClearRadius", 450}, {"TransitionRadius", 150}})
        .Preset(Str(143097, "Soft focus"), {{"dwOperation", int(Blur)}, {"ClearRadius", 300}})
        .With({Group(Str(143050, "Shape")),
            Options("Round", Str(143050, "Shape"), {Str(8207, "Rectangle"), Str(8210, "Ellipse")}),
            Slider("ClearRadius", Str(27068, "Clear area"), 0, 1000).Default(700),
            Slider("TransitionRadius", Str(27069, "Transition"), 0, 1000).Default(900),
            Slider("Stretch", Str(143098, "Stretch"), -1000, 1000), CentreAcross(), CentreUp(),
            Switch("Outline", Str(143099, "Draw the outline")), Group(Str(143100, "Frame")),
            Options("dwOperation", Str(143034, "Kind"),
                {Str(26136, "Colour"), Str(8227, "Black and white"), Str(8224, "Blur"), Str(143101, "Clouds"),
                    Str(143069, "Edges"), Str(26793, "Radial waves"), Str(8160, "Radial blur"),
                    Str(143102, "Zoom blur"), Str(26886, "Crayon drawing"), Str(8146, "Dauber"), Str(8184, "Pixelate"),
                    Str(26890, "Old photo"), Str(26885, "Glowing edges"), Str(8164, "Ripple")}),
            Colour("Color", Str(26136, "Colour")).ShownIf(IsAny("dwOperation", {int(Color), int(GlowingEdges)})),
            Slider("Strength", Str(28105, "Strength"), 1, 100)
                .Field("")
                .Default(20)
                .ShownIf(
                    std::not_fn(IsAny("dwOperation", {int(Color), int(Grey), int(Clouds), int(Edges), int(Crayon)})))});
}

// Comparison

QString ComparisonPath(const FilterValues& values)
{
    return values.Text("Comparison");
}

void DescribeDifference(FilterDescriptions& pages)
{
    FilterDescription& page
        = pages.Add("EFFECTS_COLOR", 119, "ImageDifference", Str(26712, "Comparison"))
              .Hidden()
              .With({Button(Str(143131, "Choose…"),
                         [](Page& own) {
                             if (const QString path = BrowseForFile(&own,
                                     {.title = Str(26712, "Comparison"),
                                         .path = ComparisonPath(own.Values()),
                                         .folder = GetKnownFolder(KnownFolder::Pictures)});
                                 !path.isEmpty())
                                 own.Change("Comparison", path);
                         }),
                  PictureComplaint(ComparisonPath), StoredText("Comparison"),
                  Hint(
                      Str(143219, "Both pictures must have the same size. Where they are alike, the result is black.")),
                  Slider("ExaggerationAmount", Str(28105, "Strength"), 1, 100).Field("Gain").Default(100),
                  Switch("Red", Str(27211, "Red")).Default(1), Switch("Green", Str(27212, "Green")).Default(1),
                  Switch("Blue", Str(27213, "Blue")).Default(1)})
              .AtFullSize();
    page.command = "Comparison";
    page.info.usesPresets = false;
    page.hasEffect = [](const FilterValues& values) { return HasPagePicture(ComparisonPath(values)); };
    page.render = [](const FilterCall& call) {
        auto params = call.Make<CDifferenceFilterParams>();
        FindFilterDescription("ImageDifference")->SetFields(call.values, params);
        const CDIBPtr other = LoadPagePicture(ComparisonPath(call.values));
        return call.source->IsSameSize(other) ? CDifference::Compute(call.source, other, params) : call.source;
    };
}

// Tilt-shift

constexpr std::pair<const char*, QPointF CTiltShiftParams::*> BandPoints[]{
    {"StartGradient", &CTiltShiftParams::m_startGradient}, {"StopGradient", &CTiltShiftParams::m_stopGradient},
    {"RestartGradient", &CTiltShiftParams::m_restartGradient}, {"RestartBlur", &CTiltShiftParams::m_restartBlur}};

// Settings count from the top, the filter from the bottom.
void ReadBand(const FilterValues& values, CTiltShiftParams& params)
{
    for (const auto& [key, point] : BandPoints)
        params.*point = {values[key + std::string("X")], 1 - values[key + std::string("Y")]};
}

void UseBand(Page& page)
{
    auto* tool = page.UseTool<CTiltShiftTool>(TiltShiftTool);
    if (!tool)
        return;
    page.Follow(tool, [&page, tool] {
        CTiltShiftParams params;
        ReadBand(page.Values(), params);
        tool->ReadParams(params);
    });
    QObject::connect(tool, &CTiltShiftTool::PointsChanged, &page, [&page, tool] {
        CTiltShiftParams params;
        tool->WriteParams(params);
        FilterValues values = page.Edited();
        for (const auto& [key, point] : BandPoints)
            values.Set(key + std::string("X"), (params.*point).x())
                .Set(key + std::string("Y"), 1 - (params.*point).y());
        page.Change(values);
    });
}

void SetTiltShift(CTiltShiftParams& params, const FilterCall& call)
{
    ReadBand(call.values, params);
    params.m_blurType = call.values["BlurType"] == 0 ? TiltShiftBlur::Lens : TiltShiftBlur::Soft;
    params.m_blur = TiltShiftBlurInPixels(call.values.Int("BlurStrength"), call.info.fullSize);
    params.m_lensBlur.m_size = call.values["BlurStrength"] / 100;
    params.m_lensBlur.m_type = call.values.Int("BokehSides") - 3;
}

void DescribeTiltShift(FilterDescriptions& pages)
{
    const FilterRow::Condition bokeh = Is("BlurType", 0);
    FilterDescription& page
        = pages.Add("TILT_SHIFT", 73, "TiltShift", Str(26226, "Tilt-shift"))
              .Tool(UseBand)
              .Runs(KindOf<CTiltShift>(SetTiltShift))
              .With({Hint(Str(143159, "Drag the lines in the picture to what should stay sharp.")),
                  Options("BlurType", Str(143034, "Kind"), {Str(27687, "Bokeh blur"), Str(26607, "Gaussian blur")})
                      .Field(""),
                  Slider("BlurStrength", Str(26723, "Amount"), 1, 100).Field("").Default(20),
                  Slider("BokehFrequency", Str(143043, "Bokeh count"), 0, 100).Default(30).ShownIf(bokeh),
                  Slider("BokehBrightness", Str(143042, "Bokeh light"), 1, 100).Default(30).ShownIf(bokeh),
                  Slider("BokehSides", Str(26229, "Bokeh sides"), 3, 11).Field("").Default(8).ShownIf(bokeh),
                  Slider("SaturationStrength", Str(8165, "Saturation"), 0, 100).Field("Saturation").Default(30)});
    for (const CTiltShiftParams usual; const auto& [key, point] : BandPoints)
        page.With({Stored(key + std::string("X"), -10, 10, 6).Default((usual.*point).x()),
            Stored(key + std::string("Y"), -10, 10, 6).Default(1 - (usual.*point).y())});
}

} // namespace

QString GetBorderTexturePath(const QString& name)
{
    return FileIn(BorderTexturesFolder(), name);
}

QString GetBorderEdgePath(const QString& name)
{
    return FileIn(BorderEdgesFolder(), name);
}

CDIBPtr ApplyBorder(CBorderParams params, const CDIBPtr& source, const FilterRenderInfo& info)
{
    using Subject = FilterRenderInfo::Subject;
    params.m_pixelScale = float(info.GetPixelScale());
    params.m_progress = info.progress;
    if (info.subject != Subject::Layer) {
        const QMargins margins = CBorder::GetMargins(source->GetSize(), params);
        CResizeCanvasParams room;
        room.m_progress = info.progress;
        room.m_filteredImageSize = source->GetSize().grownBy(margins);
        room.m_leftMargin = margins.left();
        room.m_bottomMargin = margins.bottom();
        using enum CExpandImage::Fill;
        return CExpandImage(info.subject == Subject::Mask ? LikeMask
                : info.subject == Subject::Selection      ? Black
                                                          : Transparent)
            .Apply(source, room);
    }
    params.m_useTexture = bool(params.m_pTextureDIB);
    params.m_useEdgeShape = bool(params.m_pEdgeDIB);
    return CBorder().Apply(source, params);
}

void DescribeAdditions(FilterDescriptions& pages)
{
    DescribeText(pages);
    DescribeWatermark(pages);
    DescribeBorder(pages);
    DescribeVignette(pages);
    DescribeTiltShift(pages);
    DescribeDifference(pages);
}

} // namespace orv
