#include "Products/Mirell/Online/Frame/UploadTypes.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Model/IOnlineStorage.h"

#include <QComboBox>

using orv::TextId;

namespace {

constexpr std::pair<UploadType, int> s_types[] = {
    {UploadType::Original, TextId(21843, "Original size")},
    {UploadType::Large, TextId(21840, "Large (for screens)")},
    {UploadType::Medium, TextId(21841, "Medium (for web pages)")},
    {UploadType::Small, TextId(21842, "Small (for e-mail)")},
};

} // namespace

QString DescribeUploadType(int type)
{
    const auto found = std::ranges::find(s_types, UploadType(type), &std::pair<UploadType, int>::first);
    return found == std::end(s_types) ? QString() : orv::Str(found->second);
}

QComboBox* MakeUploadTypeBox()
{
    auto* const box = new QComboBox;
    for (const auto& [type, text] : s_types)
        box->addItem(orv::Str(text), int(type));
    box->setAccessibleName(orv::Str(21873, "Upload size"));
    return box;
}
