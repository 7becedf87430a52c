#include "Common/Base/CodePages.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

namespace orv {

const CodePages& GetCodePages()
{
    // As CP949, texts would have ₩ for a backslash.
    static constexpr CodePages pages[] = {{"ja", "CP932", "CP932"}, {"ko", "CP949", "ms949"}, {"zh_TW", "BIG5", "BIG5"},
        {"zh_HK", "BIG5", "BIG5"}, {"zh", "GBK", "GBK"}, {"ru", "CP866", "CP1251"}, {"uk", "CP866", "CP1251"},
        {"be", "CP866", "CP1251"}, {"bg", "CP866", "CP1251"}, {"el", "CP737", "CP1253"}, {"he", "CP862", "CP1255"},
        {"tr", "CP857", "CP1254"}, {"pl", "CP852", "CP1250"}, {"cs", "CP852", "CP1250"}, {"sk", "CP852", "CP1250"},
        {"hu", "CP852", "CP1250"}, {"ro", "CP852", "CP1250"}, {"hr", "CP852", "CP1250"}, {"sl", "CP852", "CP1250"},
        {"bs", "CP852", "CP1250"}, {"mk", "CP866", "CP1251"}, {"sr_RS@latin", "CP852", "CP1250"},
        {"sr", "CP855", "CP1251"}, {"lt", "CP775", "CP1257"}, {"lv", "CP775", "CP1257"}, {"et", "CP775", "CP1257"},
        {"ar", nullptr, "CP1256"}, {"fa", nullptr, "CP1256"}, {"th", "CP874", "CP874"}, {"", nullptr, "CP1252"}};
    for (const char* const name : {"LC_ALL", "LC_CTYPE", "LANG"})
        if (const char* const locale = getenv(name); locale && *locale)
            return *std::ranges::find_if(
                pages, [&](const CodePages& each) { return std::string_view(locale).starts_with(each.language); });
    return std::end(pages)[-1];
}

} // namespace orv
