#include "Common/Codecs/FormatFamily.h"

#include <strings.h>

#include <algorithm>
#include <cstring>

namespace orv {

bool HasExtension(const char* fileName, const char* extensions)
{
    const char* dot = fileName ? std::strrchr(fileName, '.') : nullptr;
    if (!dot)
        return false;
    for (const char* extension = extensions; *extension; extension += std::strlen(extension) + 1)
        if (strcasecmp(extension, dot + 1) == 0)
            return true;
    return false;
}

uint32_t ChooseFormat(std::span<const FamilyFormat> formats, const char* fileName, std::string_view origin)
{
    const auto named = std::ranges::find_if(
        formats, [&](const FamilyFormat& format) { return HasExtension(fileName, format.extensions); });
    const auto made = std::ranges::find(formats, origin, &FamilyFormat::origin);
    const bool isKnownOrigin = !origin.empty() && made != formats.end();
    if (named != formats.end() && (!isKnownOrigin || named->origin == origin))
        return named->code;
    return isKnownOrigin ? made->code : 0;
}

} // namespace orv
