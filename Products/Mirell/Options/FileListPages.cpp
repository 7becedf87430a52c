#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/CPembrixOptions.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/CFiltersDlg.h"
#include "Products/Mirell/Options/InfoItemRows.h"
#include "Products/Mirell/Options/Pages.h"
#include "Products/Mirell/Shell/IManageHost.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

using Page = COptionsDlgTemplate;

void AddKindsOfFiles(Page& page)
{
    using Options = CFileListOptions;
    std::vector<std::pair<Option<bool> Options::*, PageValue<bool>>> values;
    for (const auto setting : {&Options::showAllFiles, &Options::showImageFiles, &Options::showMediaFiles,
             &Options::showDocumentFiles, &Options::showPdfFiles, &Options::showArchiveFiles, &Options::showFolders,
             &Options::showHiddenFiles, &Options::showThmFiles, &Options::showXmpFiles})
        values.emplace_back(setting, page.Bind(setting, OptionsChanged::FileFilters));
    page.AddButton(Str(222236, "Choose the kinds of files…"), [=, &page] {
        const LockedRefPtr draft(std::make_unique<Options>(page.Options().GetKeyPath()));
        for (const auto& [setting, value] : values)
            (*draft.Lock()).*setting = value.get();
        if (CFiltersDlg(page.window(), draft).exec() == QDialog::Accepted)
            for (const auto& [setting, value] : values)
                value.set((*draft.Lock()).*setting);
    });
}

ReadInfoItems<CFileListOptions> ItemsOf(ItemView view)
{
    return [view](const CFileListOptions& options) { return GetInfoItems(options, view); };
}

void FillFileList(Page& page)
{
    page.AddHeading(Str(222009, "The list"));
    page.AddCheck(Str(222010, "Select new files"), page.Bind(&CFileListOptions::autoSelectNewFiles));
    page.AddCheck(Str(222011, "Remember the order of each folder"), page.Bind(&CFileListOptions::rememberFolderSort));
    page.AddCheck(Str(222324, "List archives before the other files"), page.Bind(&CFileListOptions::groupArchives));
    page.AddCheck(
        Str(222013, "With Ctrl, preview what is under the pointer"), page.Bind(&CBrowserOptions::hotTracking));
    page.AddCheck(Str(222014, "Scroll and fold smoothly"), page.Bind(&CFileListOptions::useAnimations));
    page.AddCheck(Str(222015, "A right click offers the desktop's programs"),
        page.Bind(&CGenericOptions::showShellContextAsDefault));
    page.AddChoice(Str(222016, "Mark picture files"), page.Bind(&CFileListOptions::highlightStyle),
        Page::Numbered(
            {Str(222017, "Not at all"), Str(222018, "All in one colour"), Str(222019, "In a colour for each format")}));

    AddKindsOfFiles(page);

    page.AddHeading(Str(222020, "Thumbnails"));
    page.AddCheck(Str(222021, "Show pictures on folders"), page.Bind(&CThumbnailOptions::showThumbOnFolder));
    const auto embedded = page.Bind(&CFileListOptions::useEmbeddedThumbnails, OptionsChanged::EmbeddedThumbnails);
    page.AddCheck(Str(222022, "Use the small picture inside a file"), embedded);
    page.EnabledBy(page.AddCheck(Str(222023, "Make a better one afterwards"),
                       page.Bind(&CFileListOptions::generateHighQualityThumb)),
        embedded);

    AddTipSettings<CFileListOptions>(page, ItemsOf(ItemView::InfoTips));
}

void FillThumbnailInfo(Page& page)
{
    using Thumbs = CThumbnailOptions;
    page.AddCheck(Str(222030, "Show names under thumbnails"), page.Bind(&Thumbs::showLabels));
    const auto add
        = [&](const QString& text, ItemView view) { AddInfoItems<CFileListOptions>(page, text, view, ItemsOf(view)); };
    add(Str(222237, "Choose the lines under thumbnails…"), ItemView::Thumbs);
    add(Str(222238, "Choose the lines of tiles…"), ItemView::Tiles);
    page.AddHeading(Str(222031, "Signs on thumbnails"));
    const std::pair<int, Option<bool> Thumbs::*> signs[] = {{TextId(222032, "Rating"), &Thumbs::showRatingsOverlay},
        {TextId(222033, "Colour label"), &Thumbs::showLabelOverlay},
        {TextId(222034, "Tag"), &Thumbs::showTaggedOverlay},
        {TextId(222035, "Rating, label and tag that aren't set, under the pointer"), &Thumbs::showUnsetOverlay},
        {TextId(222036, "File format"), &Thumbs::showIconOverlay},
        {TextId(222037, "Has data in the catalog"), &Thumbs::showMetadataOverlay},
        {TextId(222038, "Is in a category"), &Thumbs::showCategoryOverlay},
        {TextId(222039, "Is in a collection"), &Thumbs::showCollectionOverlay},
        {TextId(222040, "Has a place on the map"), &Thumbs::showGeotaggedOverlay},
        {TextId(222041, "Is developed"), &Thumbs::showDevelopedOverlay},
        {TextId(222042, "Is edited"), &Thumbs::showEditedOverlay},
        {TextId(222043, "Has snapshots"), &Thumbs::showSnapshots},
        {TextId(222044, "Is shown turned"), &Thumbs::showAutoRotateOverlay},
        {TextId(222045, "Is a link"), &Thumbs::showShortcutOverlay},
        {TextId(222046, "Lies on a drive that isn't there"), &Thumbs::showOfflineOverlay},
        {TextId(222047, "Is excluded from the catalog"), &Thumbs::showExcludedOverlay}};
    for (const auto& [text, setting] : signs)
        page.AddCheck(Str(text), page.Bind(setting));
}

constexpr int Landscape = 750, Portrait = 1250, Square = 1000; // thousandths of "ThumbAspect"

// Width to height, in the smallest numbers that come within half a hundredth.
QString DescribeAspect(int thousandths)
{
    const double shorter = (Square - std::abs(std::clamp(thousandths, 500, 1500) - Square)) / double(Square);
    int longSide = 1;
    while (std::abs(std::round(shorter * longSide) / longSide - shorter) >= 0.005)
        ++longSide;
    const auto shortSide = int(std::lround(shorter * longSide));
    return thousandths > Square ? u"%1:%2"_s.arg(shortSide).arg(longSide) : u"%1:%2"_s.arg(longSide).arg(shortSide);
}

// An empty cell of the chosen shape, with its proportions.
class CThumbnailPreviewArea : public QWidget {
public:
    static constexpr int Side = 100;

    explicit CThumbnailPreviewArea(std::function<int()> aspect)
        : m_aspect(std::move(aspect))
    {
        setFixedHeight(Side);
    }

private:
    void paintEvent(QPaintEvent*) override
    {
        QRect cell({}, ComputeThumbCellSize(Side - 2, float(std::clamp(m_aspect(), 500, 1500)) / Square));
        cell.moveCenter(QRect(0, 0, Side, Side).center());
        QPainter painter(this);
        painter.setPen(palette().color(QPalette::PlaceholderText));
        painter.setBrush(palette().base());
        painter.drawRect(cell);
        painter.setPen(palette().color(QPalette::Text));
        painter.drawText(cell, Qt::AlignCenter, DescribeAspect(m_aspect()));
    }

    std::function<int()> m_aspect;
};

void FillThumbnailStyle(Page& page)
{
    const auto stored = page.Bind(&CThumbnailOptions::thumbAspectThousandths),
               style = page.Bind(&CThumbnailOptions::showThumbStyle);
    const auto highQuality = page.Bind(&CThumbnailOptions::thumbHighQualityScaling);
    const auto isStandard = [=] { return stored.get() == Landscape || stored.get() == Portrait; };
    // Styled folders exist only in the two standard shapes, and don't scale well.
    const auto aspect = Then(stored, [=] { style.set(isStandard() ? style.get() : 0); });

    page.AddHeading(Str(222048, "Shape"));
    page.AddRadios(Str(222049, "Proportions"), {[=] { return isStandard() ? aspect.get() : Square; }, aspect.set},
        {{Str(222050, "Wide, 4:3"), Landscape}, {Str(222051, "Upright, 3:4"), Portrait},
            {Str(222052, "My own"), Square}});
    page.AddSlider(Str(222053, "Wide to upright"),
        {[=] { return aspect.get() / 10; }, [=](int percent) { aspect.set(percent * 10); }}, 50, 150);
    auto* sample = new CThumbnailPreviewArea(aspect.get);
    page.AddRow({}, sample, CThumbnailPreviewArea::Side);
    page.Show([=] { sample->update(); });
    const auto across = page.Bind(&CThumbnailOptions::thumbSpacingX),
               down = page.Bind(&CThumbnailOptions::thumbSpacingY);
    page.AddSlider(Str(222054, "Space between them"), Then(down, [=] { across.set(down.get()); }), 1, 16);

    page.AddHeading(Str(222055, "Look"));
    const auto isStyled = Then(Is(style, 1, 0), [=] { highQuality.set(highQuality.get() && style.get() == 0); });
    page.EnabledIf(page.AddCheck(Str(222056, "Draw folders as styled folders"), isStyled), isStandard);
    page.AddCheck(Str(222057, "Give each thumbnail a background"), page.Bind(&CThumbnailOptions::showThumbBackground));
    page.AddCheck(Str(222058, "Give it a shadow"), page.Bind(&CThumbnailOptions::showDropShadow));
    page.EnabledBy(page.AddCheck(Str(222059, "Smooth enlarged thumbnails until sharper ones are there"), highQuality),
        Not(isStyled));
}

void FillDetails(Page& page)
{
    page.AddCheck(Str(222060, "Select whole rows"), page.Bind(&CFileListOptions::fullRowSelect));
    page.AddCheck(Str(222061, "Show lines between rows and columns"), page.Bind(&CFileListOptions::showGrid));
    page.AddCheck(Str(222062, "Make columns as wide as their content"), page.Bind(&CFileListOptions::columnAutoWidth));
    page.AddCheck(
        Str(222063, "Mark the column that the list is sorted by"), page.Bind(&CFileListOptions::highlightSortColumn));
    if (auto* const manage = dynamic_cast<IManageHost*>(page.Browser()))
        page.EnabledIf(page.AddButton(Str(222239, "Choose the columns…"),
                           [manage, &page] { manage->GetFileList().ChooseColumns(page.window()); }),
            [manage] { return manage->GetFileList().HasColumns(); });
}

void FillPembrix(Page& page)
{
    const auto isOn = page.Bind(&CPembrixOptions::enable), hasThumbnails = page.Bind(&CPembrixOptions::thumbEnable);
    const auto showsThumbnails = [=] { return isOn.get() && hasThumbnails.get(); };
    page.AddCheck(Str(222302, "Show pictures in the file manager"), isOn);
    page.EnabledBy(page.AddCheck(Str(222303, "Show details of the file"), page.Bind(&CPembrixOptions::showInfo)), isOn);
    page.EnabledBy(page.AddCheck(Str(222304, "Show thumbnails"), hasThumbnails), isOn);
    page.EnabledIf(page.AddChoice(Str(222305, "Their shape"), page.Bind(&CPembrixOptions::thumbMode),
                       Page::Numbered({Str(401, "Fit the whole picture"), Str(402, "Fill the whole area")})),
        showsThumbnails);
    page.EnabledIf(
        page.AddChoice(Str(222306, "Their size"), page.Bind(&CPembrixOptions::thumbSize),
            Page::Numbered({Str(397, "Small"), Str(398, "Medium"), Str(399, "Large"), Str(400, "Extra large")})),
        showsThumbnails);
    page.EnabledIf(
        page.AddCheck(Str(222307, "Make them from the original pictures"), page.Bind(&CPembrixOptions::thumbOriginal)),
        showsThumbnails);
}

} // namespace

void AddFileListPages()
{
    AddOptionsPage(OptionsPage::Pembrix, FillPembrix, [] { // where the component was installed
        return CRegistryKey(RegRoot::User, QString::fromUtf16(CPembrixOptions::KeyPath)).Exists();
    });
    AddOptionsPage(OptionsPage::FileList, FillFileList);
    AddOptionsPage(OptionsPage::ThumbnailInfo, FillThumbnailInfo);
    AddOptionsPage(OptionsPage::ThumbnailStyle, FillThumbnailStyle);
    AddOptionsPage(OptionsPage::Details, FillDetails);
}
