// The code pages of programs that know no Unicode. Their files don't say which one they are written in; mostly it is
// one of the person's language.
#pragma once

#include <string_view>

namespace orv {

struct CodePages {
    std::string_view language;
    const char* console; // names in archives are written in it; null: the one that all assume
    const char* windows; // what text editors write
};

[[nodiscard]] const CodePages& GetCodePages(); // of the person's language

} // namespace orv
