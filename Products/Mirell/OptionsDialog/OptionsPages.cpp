#include "Products/Mirell/OptionsDialog/OptionsPages.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Shell/OptionsChange.h"

using orv::TextId;

namespace {

std::vector<OptionsPageInfo>& AllPages()
{
    using enum OptionsPage;
    namespace Bit = OptionsChanged;
    // clang-format off
    static std::vector<OptionsPageInfo> pages{
        {General,          None,          TextId(1016, "General"), 101000, Bit::Display},
        {AutoAdvance,      General,       TextId(31034, "Auto advance"), 102239, Bit::AutoAdvance},
        {Modes,            General,       TextId(28275, "Mode buttons"), 102237, 0},
        {BatchOperations,  General,       TextId(41344, "Batch operations"), 1015, Bit::BatchAndDefaultViewer},
        {DefaultViewer,    General,       TextId(41369, "Default picture viewer"), 1020, Bit::BatchAndDefaultViewer},
        {Dither,           None,          TextId(1021, "Dithering"), 101000, Bit::Dither},
        {ManageMode,       None,          TextId(1014, "Manage mode"), 102000, Bit::ManageMode},
        {QuickSearch,      ManageMode,    TextId(222224, "Quick search"), 102100, Bit::ManageMode},
        {FaceDetection,    None,          TextId(31120, "Face detection"), 102241, Bit::FaceDetection},
        {FaceSearch,       FaceDetection, TextId(32619, "Search by name"), 102245, Bit::FaceSearch},
        {FileList,         None,          TextId(1027, "File list"), 103000, Bit::FileList},
        {ThumbnailInfo,    FileList,      TextId(1029, "Thumbnail info"), 103100, Bit::Thumbnails},
        {ThumbnailStyle,   FileList,      TextId(1434, "Thumbnail style"), 103200, Bit::Thumbnails},
        {Details,          FileList,      TextId(1031, "Details view"), 103300, Bit::Details},
        {Preview,          None,          TextId(1030, "Preview"), 104000, Bit::Preview},
        {Folders,          None,          TextId(984, "Folders"), 105000, Bit::Folders},
        {Categories,       None,          TextId(1013, "Categories"), 106000, Bit::Categories},
        {Calendar,         None,          TextId(1012, "Calendar"), 107000, Bit::Calendar},
        {BurnBasket,       None,          TextId(222225, "Burn basket"), 109000, Bit::BurnBasket},
        {Properties,       None,          TextId(1033, "Properties pane"), 113000, Bit::DisplayFields},
        {FileManagement,   None,          TextId(1026, "File management"), 108000, Bit::FileManagement},
        {ColourManagement, None,          TextId(1032, "Colour management"), 111000, Bit::ColourPage | Bit::Colours},
        {Catalog,          None,          TextId(1053, "Catalog"), 110000, Bit::Catalog},
        {MediaMode,        None,          TextId(1703, "Media mode"), 102219, Bit::MediaMode},
        {PeopleMode,       None,          TextId(41736, "People mode"), 101000, Bit::PeopleMode},
        {ViewMode,         None,          TextId(1022, "View mode"), 112000, Bit::Viewer},
        {ViewWindow,       None,          TextId(1023, "View mode display"), 112100, Bit::ViewerWindow},
        {DevelopMode,      None,          TextId(22318, "Develop mode"), 114200, Bit::DevelopMode},
        {EditMode,         None,          TextId(22139, "Edit mode"), 116000, Bit::EditMode},
        {Guidelines,       EditMode,      TextId(32936, "Guidelines"), 102244, Bit::Guidelines},
        {Online,           None,          TextId(21905, "Online storage"), 114100, Bit::Online},
        {MediaFiles,       None,          TextId(4572, "Media playback"), 102204, Bit::MediaFiles},
        {Indexer,          None,          TextId(22871, "Indexing"), 102217, Bit::Companions},
        {Pembrix,          None,          TextId(22242, "Thumbnails in the file manager"), 102211, 0},
        {MobileSync,       None,          TextId(29819, "Mobile sync"), 102236, Bit::Companions},
        {Documents,        None,          TextId(32645, "Office documents"), 102247, Bit::Documents},
    };
    // clang-format on
    return pages;
}

} // namespace

void AddOptionsPage(OptionsPage id, std::function<void(COptionsDlgTemplate&)> fill, std::function<bool()> condition)
{
    OptionsPageInfo& page = *std::ranges::find(AllPages(), id, &OptionsPageInfo::id);
    page.fill = std::move(fill);
    page.condition = std::move(condition);
}

std::span<const OptionsPageInfo> OptionsPages()
{
    return AllPages();
}
