// CAlbumCommand: makes a web album of the pictures that are selected in the list or in the basket.
#pragma once

#include "Products/Mirell/Shell/IManageFeature.h"

class CAlbumCommand : public IManageFeature {
public:
    explicit CAlbumCommand(IManageHost& host);
};
