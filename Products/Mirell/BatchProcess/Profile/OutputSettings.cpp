#include "Products/Mirell/BatchProcess/Profile/OutputSettings.h"

#include "Common/PImage/PixelFormat.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

FilterRow Named(const char* key, std::vector<FilterChoice> choices, int standard)
{
    return Rows::Choice(key, {}, std::move(choices)).Default(standard);
}

} // namespace

const FilterDescription& GetOutputSettings()
{
    using namespace Rows;
    static const FilterDescription s_settings = [] {
        FilterDescription output("", 0, "", {});
        output.With({Named(OutputKey::Destination,
                         {{int(BatchDestination::BesideSources), {}, "source folder"},
                             {int(BatchDestination::ChosenFolder), {}, "specific folder"}},
                         int(BatchDestination::BesideSources)),
            StoredText(OutputKey::Folder), Switch(OutputKey::HasSubfolder, {}), StoredText(OutputKey::Subfolder),
            Named(OutputKey::Naming,
                {{int(BatchNaming::KeepNames), {}, "keep"}, {int(BatchNaming::FromTemplate), {}, "template"}},
                int(BatchNaming::KeepNames)),
            StoredText(OutputKey::Template), Switch(OutputKey::NumbersAreDigits, {}).Default(1),
            Stored(OutputKey::FirstNumber, 0, 999'999'999).Default(1), StoredText(OutputKey::Format, u"JPG"_s),
            StoredText(OutputKey::FormatOptions),
            Named(OutputKey::Depth,
                {{-1, {}, "as source"}, {FormatGray1, {}, "grey 1"}, {FormatGray4, {}, "grey 4"},
                    {FormatGray8, {}, "grey 8"}, {FormatGray16, {}, "grey 16"}, {FormatPalette1, {}, "palette 1"},
                    {FormatPalette4, {}, "palette 4"}, {FormatPalette8, {}, "palette 8"}, {FormatRGB555, {}, "16"},
                    {FormatBGR24, {}, "24"}, {FormatBGRA32, {}, "32"}, {FormatRGBA64, {}, "64"}},
                -1),
            Stored(OutputKey::Metadata, 0, 255).Default(11), Switch(OutputKey::KeepsDate, {}),
            Switch(OutputKey::KeepsCatalogData, {}).Default(1),
            Named(OutputKey::Existing,
                {{int(BatchExisting::Ask), {}, "ask"}, {int(BatchExisting::Skip), {}, "skip"},
                    {int(BatchExisting::Replace), {}, "overwrite"}, {int(BatchExisting::Rename), {}, "rename"}},
                int(BatchExisting::Ask))});
        output.Complete();
        return output;
    }();
    return s_settings;
}
