// What every program of the desktop answers before it opens a window.
#pragma once

#include <cstdio>
#include <span>
#include <string_view>

namespace orv {

inline constexpr char ProgramVersion[] = "25.0.0.0";

// True when the command line asked for --help or --version, which was printed: the program ends then.
[[nodiscard]] inline bool AnswersHelpOrVersion(int argc, char** argv, const char* name, const char* usage)
{
    for (const std::string_view argument : std::span(argv, size_t(argc)).subspan(1)) {
        if (argument == "--")
            break;
        if (argument == "--help")
            return std::printf("%s", usage), true;
        if (argument == "--version")
            return std::printf("%s %s\n", name, ProgramVersion), true;
    }
    return false;
}

} // namespace orv
