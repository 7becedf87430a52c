// CCXSelectItemsDialog: has a person choose pictures for a feature or a plug-in module.
//
//     CCXSelectItemsDialog dialog({.action = Str(162100, "Add…"), .chosen = pictures}, browser, this);
//     if (dialog.RunAndCollect())
//         pictures = dialog.GetChosenEntries();
#pragma once

#include "Products/Mirell/SelectItems/CSelectItemsDialog.h"

struct SelectItemsRequest {
    QString title = {};       // empty: "Add pictures"
    QString action = {};      // of the button that ends it; empty: "Add"
    CDirRefTable chosen = {}; // before, in their order; what is no picture is left out
    ItemFilter filter = {ItemFilter::AllButPictures};
};

class CCXSelectItemsDialog : public CSelectItemsDialog {
    Q_OBJECT

public:
    // Begins in the folder that the window shows, else in the person's start folder.
    CCXSelectItemsDialog(const SelectItemsRequest& request, IBrowser& source, QWidget* owner);

    [[nodiscard]] bool RunAndCollect(); // false: cancelled
};
