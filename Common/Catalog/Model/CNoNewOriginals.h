// CNoNewOriginals: for changes that lose nothing, such as a turn. None is kept for them, but one that the picture has
// stays surely its own.
#pragma once

#include "Common/RImage/ImageSaver.h"

class CNoNewOriginals : public orv::IOriginalsController {
public:
    virtual ~CNoNewOriginals() = default;

    [[nodiscard]] bool KeepsOriginals() const override { return false; }
    orv::Result<> KeepOriginal(const QString& path) override;
    void OnReplaced(const QString& path) override;

private:
    bool m_hasOwn = false;
};
