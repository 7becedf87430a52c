#include "Common/Base/UpperCase.h"

#include <gmock/gmock.h>

namespace {

TEST(UpperCase, ChangesLetterByLetter)
{
    struct {
        const char *text, *upper;
    } const cases[] = {
        {"img_0042.jpg", "IMG_0042.JPG"}, {"éßñ žluťoučký", "ÉßÑ ŽLUŤOUČKÝ"}, // no letter becomes two
        {"привет λόγος", "ПРИВЕТ ΛΌΓΟΣ"}, {"ıſ", "IS"},                       // shorter than before
        {"a\xFF\xC3z", "A\xFF\xC3Z"},                                         // bytes that are no letters
        {"\xF0\x90\x90\xA8", "\xF0\x90\x90\x80"},                             // beyond 16 bits
    };
    for (const auto& [text, upper] : cases)
        EXPECT_EQ(orv::ToUpper(std::string_view(text)), upper);
}

} // namespace
