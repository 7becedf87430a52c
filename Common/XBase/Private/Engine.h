// Engine: what the tables of one Code4 share.
#pragma once

#include "Common/XBase/Private/Failure.h"
#include "Common/XBase/Private/IndexFile.h"

#include <chrono>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace xbase {
class Code4;
}

namespace xbase::Private {

class Table;

class Engine {
public:
    explicit Engine(Code4& settings);

    Code4& settings;
    PageCache cache;
    std::vector<Table*> tables; // open, in the order of opening
    std::vector<Table*> lockRequests;
    int temporaryTables = 0;                                      // so many were made
    std::map<std::string, std::string, std::less<>> calculations; // by name in upper case

    // Keeps a failure as the engine's error, tells the hook, and answers its status.
    int Report(const Failure& failure, const std::string& table, bool tellHook = true);

    // Tries until it works or the attempts of the settings are used up.
    template<typename Try>
    bool Patiently(Try&& attempt) const;

private:
    [[nodiscard]] std::chrono::milliseconds Patience() const;
    static void Pause();
};

template<typename Try>
bool Engine::Patiently(Try&& attempt) const
{
    if (attempt())
        return true;
    const auto end = std::chrono::steady_clock::now() + Patience();
    while (std::chrono::steady_clock::now() < end) {
        Pause();
        if (attempt())
            return true;
    }
    return false;
}

} // namespace xbase::Private
