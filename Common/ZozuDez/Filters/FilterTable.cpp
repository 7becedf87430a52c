#include "Common/ZozuDez/Filters/FilterTable.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/Platform/RegistryStore.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CEffectsBrowserDlg.h"
#include "Common/ZozuDez/Filters/CFilterDlg.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/CTabFilterSheet.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/Host/CPSPluginLoader.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/IFilterCB.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/View/Panel/FilterMenuItem.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

constexpr std::array Sheets{"EXPOSURE", "LCE", "DEHAZE", "COLOR", "ADVANCEDCOLOR", "COLOR_LUT", "SHARPNESS", "NOISE",
    "GRAIN", "SKIN_TUNE", "CHROMATIC_ABERRATION", "REDEYE", "HEALING_BRUSH", "DETAIL_BRUSH", "CROP", "ROTATE", "RESIZE",
    "DISTORTCORRECT", "LENS_CORRECTION", "LIQUIFY", "BUBBLETEXT", "WATERMARK", "BORDERS", "TILT_SHIFT",
    "REFINE_SELECTION", "FREQUENCY_SEPERATION", "EFFECTS", "ARTISTIC", "DISTORT", "EDGES", "EFFECTS_COLOR", "LIGHT",
    "NATURE", "PAINTING", "RETRO", "USER_DEFINED", CPSPluginLoader::Sheet};

using enum FilterGroup;
// clang-format off
constexpr FilterMenuItem Menu[] = {
    {Repair, u"REDEYE", "eye", TextId(26621, "Red eye"), -1, 27314},
    {Repair, u"HEALING_BRUSH", "bandaid", TextId(143227, "Heal and clone"), -1, 27315},
    {Repair, u"SKIN_TUNE", "emoji-smile", TextId(8238, "Skin tune"), -1, 28022},
    {Repair, u"CHROMATIC_ABERRATION", "aberration", TextId(143000, "Colour fringes"), -1, 28139},
    {Add, u"BUBBLETEXT", "chat-left-text", TextId(8902, "Text"), -1, 27244},
    {Add, u"WATERMARK", "c-circle", TextId(26986, "Watermark"), -1, 27243},
    {Add, u"BORDERS", "border-outer", TextId(143118, "Border"), 105, 27242},
    {Add, u"TILT_SHIFT", "distribute-vertical", TextId(26226, "Tilt-shift"), -1, 27685},
    {Add, u"BORDERS", "vignette", TextId(8230, "Vignette"), 106, 27241},
    {Add, u"EFFECTS", "stars", TextId(26624, "Special effects"), -1, 27317},
    {Geometry, u"CROP", "crop", TextId(8206, "Crop"), -1, 27299},
    {Geometry, u"ROTATE", "arrow-clockwise", TextId(8151, "Rotate"), 107, 27295},
    {Geometry, u"RESIZE", "arrows-angle-expand", TextId(8162, "Resize"), -1, 27300},
    {Geometry, u"ROTATE", "symmetry-vertical", TextId(143001, "Flip"), 108, 27296},
    {Geometry, u"DISTORTCORRECT", "bounding-box-circles", TextId(143080, "Perspective"), 111, 27297},
    {Geometry, u"DISTORTCORRECT", "record-circle", TextId(143002, "Distortion"), 112, 27298},
    {Geometry, u"LENS_CORRECTION", "camera2", TextId(8889, "Lens correction"), -1, 45011},
    {Geometry, u"LIQUIFY", "water", TextId(28227, "Liquify"), -1, 28225},
    {LightAndColour, u"EXPOSURE", "brightness-high", TextId(8234, "Exposure"), 2, 27239},
    {LightAndColour, u"EXPOSURE", "magic", TextId(26633, "Auto exposure"), 1, 27237},
    {LightAndColour, u"EXPOSURE", "levels", TextId(8229, "Levels"), 3, 27236},
    {LightAndColour, u"EXPOSURE", "curve", TextId(8145, "Curves"), 4, 27245},
    {LightAndColour, u"LCE", "sliders2-vertical", TextId(26978, "Light equaliser"), -1, 27246},
    {LightAndColour, u"DEHAZE", "cloud-haze2", TextId(8244, "Dehaze"), -1, 28048},
    {LightAndColour, u"EXPOSURE", "brush", TextId(26181, "Dodge and burn"), 116, 27545},
    {LightAndColour, u"COLOR", "thermometer-half", TextId(8243, "White balance"), 26, 27994},
    {LightAndColour, u"COLOR", "eyedropper", TextId(26636, "Colour cast"), 24, 27289},
    {LightAndColour, u"COLOR", "palette2", TextId(26637, "Auto colour"), 25, 27290},
    {LightAndColour, u"COLOR", "droplet-half", TextId(143003, "Hue and saturation"), 22, 28219},
    {LightAndColour, u"COLOR", "sliders", TextId(28087, "RGB"), 23, 27284},
    {LightAndColour, u"ADVANCEDCOLOR", "palette", TextId(26218, "Advanced colour"), -1, 27378},
    {LightAndColour, u"COLOR", "life-preserver", TextId(26390, "Colour wheel"), 29, 27565},
    {LightAndColour, u"COLOR", "circle-half", TextId(8227, "Black and white"), 27, 28218},
    {LightAndColour, u"COLOR", "back", TextId(8200, "Split tone"), 30, 27563},
    {LightAndColour, u"COLOR_LUT", "box", TextId(143004, "Colour table"), -1, 45126},
    {Detail, u"SHARPNESS", "triangle", TextId(26630, "Sharpen"), 34, 27292},
    {Detail, u"SHARPNESS", "gem", TextId(8237, "Clarity"), 118, 27595},
    {Detail, u"SHARPNESS", "droplet", TextId(8224, "Blur"), 35, 27250},
    {Detail, u"DETAIL_BRUSH", "pen", TextId(26230, "Detail brush"), -1, 27689},
    {Detail, u"NOISE", "grid-3x3", TextId(143005, "Noise"), -1, 27294},
    {Detail, u"GRAIN", "film", TextId(26324, "Grain"), -1, 28144},
};
// clang-format on

// "Border" goes around the picture; the vignette on its sheet works on pixels.
bool WorksOnAnyLayer(std::string_view sheet, int number)
{
    constexpr std::array<std::string_view, 4> whole{"CROP", "ROTATE", "RESIZE", "REFINE_SELECTION"};
    const FilterDescription* const page = number < 0 ? nullptr : FindFilterDescription(number);
    return std::ranges::count(whole, sheet) > 0 || (page && page->info.traits.changesAllLayers);
}

template<size_t Index>
FilterEntry MakeEntry()
{
    static const QString s_name = QString::fromLatin1(Sheets[Index]);
    return {s_name, [](IFilterCB& host, int variant) { return CreateFilterDialog(host, Sheets[Index], variant); },
        [](int variant) { return WorksOnAnyLayer(Sheets[Index], variant); }};
}

// Empty: there are colours. The layers of a picture that is kept grey have all channels.
QString WhyNoColour(IFilterCB& host)
{
    const auto* session = dynamic_cast<CEditMgr*>(&host);
    if (session && session->Document()->IsGrayscaleDocument())
        return Str(143006, "“%1” needs a picture in colour. Change the colour depth first.");
    const CDIBPtr source = host.FilterPictures().GetSourceImage();
    return source && source->IsGrayscale()
        ? Str(143262, "“%1” needs a picture in colour, not a mask. Choose the picture of a layer first.")
        : QString();
}

CRegistryKey TabsKey()
{
    return {RegRoot::User, uR"(Software\Orv Systems\ZozuDez\Version 1.0\Tabs)"_s};
}

// The tab that was shown last comes again.
void ShowUsualPage(CTabFilterSheet& sheet, const QString& name)
{
    sheet.ShowPage(TabsKey().Value(name).value_or(RegValue()).data.toInt());
    QObject::connect(&sheet, &CTabFilterSheet::PageShown, &sheet,
        [&sheet, name] { TabsKey().SetValue(name, RegType::Binary, QByteArray::number(sheet.GetPageIndex())); });
}

} // namespace

std::span<const FilterEntry> GetFilterTable()
{
    static const auto s_entries = []<size_t... Index>(std::index_sequence<Index...>)
    {
        return std::array{MakeEntry<Index>()...};
    }
    (std::make_index_sequence<Sheets.size()>());
    return s_entries;
}

std::span<const FilterMenuItem> GetFilterMenu()
{
    return Menu;
}

std::span<const FilterDescription> GetFilterDescriptions()
{
    static const FilterDescriptions s_pages = [] {
        FilterDescriptions pages;
        for (const auto describe : {DescribeLight, DescribeEqualizer, DescribeColour, DescribeDetail, DescribeEffects,
                 DescribeCrop, DescribeGeometry, DescribeAdditions, DescribeLens, DescribeRepairs, DescribeBrushes,
                 DescribeLiquify, DescribeModules})
            describe(pages);
        for (FilterDescription& page : pages.all)
            page.Complete();
        return pages;
    }();
    return s_pages.all;
}

const FilterDescription* FindFilterDescription(int number)
{
    const auto all = GetFilterDescriptions();
    const auto found
        = std::ranges::find_if(all, [&](const FilterDescription& page) { return page.info.number == number; });
    return found == all.end() ? CPSPluginLoader::GetInstance().Find(number) : &*found;
}

const FilterDescription* FindFilterDescription(std::string_view name)
{
    const auto all = GetFilterDescriptions();
    const auto found = std::ranges::find_if(all, [&](const FilterDescription& page) { return page.info.name == name; });
    return found == all.end() ? CPSPluginLoader::GetInstance().Find(name) : &*found;
}

bool IsCommandOffered(int number)
{
    const FilterDescription* page = FindFilterDescription(number);
    return !page || page->info.isOffered;
}

std::unique_ptr<CTabFilterSheet> CreateFilterSheet(IFilterCB& host, std::string_view name, int number)
{
    auto sheet = std::make_unique<CTabFilterSheet>(host);
    if (name == "EFFECTS")
        sheet->AddPage(new CEffectsBrowserDlg(*sheet));

    for (const FilterDescription& page : GetFilterDescriptions()) {
        if (page.sheet != name || (number < 0 ? !page.info.isOffered : page.info.number != number))
            continue;
        if (const QString reason = page.info.needsColour ? WhyNoColour(host) : QString(); !reason.isEmpty()) {
            host.GetHost().ShowError(reason.arg(page.info.title));
            return nullptr;
        }
        sheet->AddPage(new CSliderTabFilterPage(*sheet, page));
    }
    if (const FilterDescription* page = name == CPSPluginLoader::Sheet ? FindFilterDescription(number) : nullptr)
        sheet->AddPage(new CSliderTabFilterPage(*sheet, *page));
    if (sheet->GetPageCount() == 0)
        return nullptr;
    ShowUsualPage(*sheet, QString::fromLatin1(name.data(), qsizetype(name.size())));
    return sheet;
}

std::unique_ptr<IEditFilter> CreateFilterDialog(IFilterCB& host, std::string_view name, int number)
{
    std::unique_ptr<CTabFilterSheet> sheet = CreateFilterSheet(host, name, number);
    if (auto* session = dynamic_cast<CEditMgr*>(&host); session && sheet)
        return std::make_unique<CFilterDlg>(*session, std::move(sheet));
    return sheet;
}

} // namespace orv
