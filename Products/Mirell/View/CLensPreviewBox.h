// CLensPreviewBox: the picture as it is and under each quick effect, to choose from.
#pragma once

#include "Common/PImage/Filters/Looks/LensEffects.h"
#include "Products/Mirell/View/CPicturePopup.h"

class CLensPreviewBox : public CPicturePopup {
    Q_OBJECT
public:
    // Without a picture there are only the words.
    CLensPreviewBox(QWidget& view, const orv::CDIBPtr& picture, orv::LensKind current);

    [[nodiscard]] static QString NameOf(orv::LensKind kind);

Q_SIGNALS:
    void LensChosen(orv::LensKind kind);
};
