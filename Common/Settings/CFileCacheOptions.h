// CFileCacheOptions: where thumbnails are kept.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

class CFileCacheOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<QString> thumbCachePath{this, "ThumbCachePath"};
    Option<QString> thumbCacheOldFiles{this, "ThumbCacheOldFiles"};

    void Load() override;
    void SetDefaults() override { }
};

} // namespace orv
