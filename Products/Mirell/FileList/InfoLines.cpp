#include "Products/Mirell/FileList/InfoLines.h"

#include "Common/Metadata/Fields.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CGenericPropertyPickerDialog.h"

using orv::CTilesInfo;
using orv::ItemView;

namespace {

std::vector<METADATA_TAG> GetUsualFields(ItemView view)
{
    switch (view) {
    case ItemView::Tiles:
        return {MDSF_IMAGE_DIMENSIONS, MDSF_FILE_SIZETEXT};
    case ItemView::InfoTips:
        return {MDSF_FILE_MODIFIED, MDSF_FILE_SIZETEXT, MDSF_IMAGE_DIMENSIONS};
    default:
        return {};
    }
}

} // namespace

std::vector<CTilesInfo> GetInfoItems(const orv::ITilesPickerOptions& options, ItemView view)
{
    if (options.HasItems(view))
        return options.GetItems(view);
    std::vector<CTilesInfo> items;
    for (const METADATA_TAG field : GetUsualFields(view))
        items.push_back({field});
    return items;
}

std::optional<std::vector<CTilesInfo>> AskForInfoItems(
    QWidget* owner, ItemView view, const std::vector<CTilesInfo>& before)
{
    std::vector<METADATA_TAG> fields;
    CGenericPropertyPickerDialog::LineCounts counts;
    for (const CTilesInfo& item : before) {
        fields.push_back(item.tag);
        counts[item.tag] = item.lineCount;
    }
    const int title = view == ItemView::Tiles ? orv::TextId(122131, "Lines of tiles")
        : view == ItemView::Thumbs            ? orv::TextId(122130, "Lines under thumbnails")
                                              : orv::TextId(222233, "Lines of tips");
    CGenericPropertyPickerDialog picker(
        owner, orv::Str(title), [](const FieldInfo& field) { return field.tag != MDSF_FILE_NAME; }, fields,
        GetUsualFields(view));
    if (view != ItemView::InfoTips)
        picker.AskForLineCounts(counts);
    if (picker.exec() != QDialog::Accepted)
        return {};
    std::vector<CTilesInfo> lines;
    for (const METADATA_TAG field : picker.GetOrderedFields())
        lines.push_back({field, GetFieldInfo(field).group, picker.GetLineCount(field)});
    return lines;
}
