// CLocationInfoWindow: shows what a place is called, before it is written into the pictures that were taken there.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/ThemeLib/CMirellDialog.h"

class IBrowser;
struct PlaceNames;

class CLocationInfoWindow : public CMirellDialog {
    Q_OBJECT

public:
    CLocationInfoWindow(IBrowser& browser, const CDirRefTable& files, const PlaceNames& names);
};
