// IStyleSheets: makes the pages of an album from its data, by the style sheets of a style. It knows no Qt, and lets no
// exception out. GetStyleSheets loads it at the first use.
//
// A style sheet may read what lies in its style's folder; it writes nothing, and asks no other computer.
#pragma once

#include "Common/Base/Result.h"

#include <memory>
#include <string>
#include <string_view>

class IAlbumData { // one thread at a time
public:
    virtual ~IAlbumData() = default;
};

class IStyleSheet { // any number of threads
public:
    virtual ~IStyleSheet() = default;

    // `parameter` gets the number; null: there is none.
    [[nodiscard]] virtual orv::Result<std::string> Apply(IAlbumData& data, const char* parameter, int number) const = 0;
};

class IStyleSheets {
public:
    [[nodiscard]] virtual orv::Result<std::unique_ptr<IAlbumData>> Read(std::string_view document) const = 0;
    [[nodiscard]] virtual orv::Result<std::unique_ptr<IStyleSheet>> Compile(
        const std::string& path, const std::string& styleFolder) const = 0;

protected:
    ~IStyleSheets() = default;
};

extern "C" __attribute__((visibility("default"))) const IStyleSheets* orv_album_query();

[[nodiscard]] orv::Result<const IStyleSheets*> GetStyleSheets();
