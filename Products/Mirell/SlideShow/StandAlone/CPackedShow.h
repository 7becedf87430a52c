// CPackedShow: the slides and the settings that a program carries behind itself.
#pragma once

#include "Products/Mirell/SlideShow/Engine/CD3DSlideShow.h"
#include "Products/Mirell/SlideShow/Engine/CSlideShowPackage.h"

class CPackedShow {
public:
    [[nodiscard]] orv::Result<> Open(const QString& program);

    SlideShowSettings settings;
    CD3DSlideShow::Items items;

private:
    std::shared_ptr<CSlideShowPackage> m_package;
    std::shared_ptr<const QString> m_music;
};
