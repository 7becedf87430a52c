#include "Products/Mirell/Media/MediaTips.h"

#include "Common/Metadata/Fields.h"

std::vector<orv::CTilesInfo> GetMediaTipItems(const orv::CMediaModeOptions& options)
{
    if (options.HasItems(orv::ItemView::InfoTips))
        return options.GetItems(orv::ItemView::InfoTips);
    std::vector<orv::CTilesInfo> usual;
    for (const FieldInfo& field : GetMetadataFields())
        if (field.listFlags & FieldListing::TileLine && field.tag != MDSF_FILE_NAME)
            usual.push_back({field.tag, field.group});
    return usual;
}
