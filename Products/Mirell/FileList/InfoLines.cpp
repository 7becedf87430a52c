#include "Products/Mirell/FileList/InfoLines.h"

#include "Common/Metadata/Fields.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CGenericPropertyPickerDialog.h"

using orv::CTilesInfo;
using orv::ItemView;

std::vector<CTilesInfo> GetInfoItems(const orv::ITilesPickerOptions& options, ItemView view)
{
    if (options.HasItems(view) || view == ItemView::Thumbs)
        return options.GetItems(view);
    if (view == ItemView::Tiles)
        return {{MDSF_IMAGE_DIMENSIONS}, {MDSF_FILE_SIZETEXT}};
    return {{MDSF_FILE_MODIFIED}, {MDSF_FILE_SIZETEXT}, {MDSF_IMAGE_DIMENSIONS}};
}

std::optional<std::vector<CTilesInfo>> AskForInfoItems(
    QWidget* owner, ItemView view, const std::vector<CTilesInfo>& before)
{
    std::vector<METADATA_TAG> fields;
    std::ranges::transform(before, std::back_inserter(fields), &CTilesInfo::tag);
    const int title = view == ItemView::Tiles ? orv::TextId(122131, "Lines of tiles")
        : view == ItemView::Thumbs            ? orv::TextId(122130, "Lines under thumbnails")
                                              : orv::TextId(222233, "Lines of tips");
    CGenericPropertyPickerDialog picker(
        owner, orv::Str(title), [](const FieldInfo& field) { return field.tag != MDSF_FILE_NAME; }, fields);
    if (picker.exec() != QDialog::Accepted)
        return {};
    std::vector<CTilesInfo> lines;
    for (const METADATA_TAG field : picker.GetOrderedFields()) {
        const auto known = std::ranges::find(before, field, &CTilesInfo::tag);
        lines.push_back({field, GetFieldInfo(field).group, known != before.end() ? known->lineCount : 1});
    }
    return lines;
}
