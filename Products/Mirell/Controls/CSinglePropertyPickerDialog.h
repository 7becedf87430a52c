// CSinglePropertyPickerDialog: people choose one metadata field, such as the one to sort by.
#pragma once

#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

class CSinglePropertyPickerDialog : public CMultiplePropertyPickerDialog {
    Q_OBJECT

public:
    CSinglePropertyPickerDialog(QWidget* owner, const QString& title, const QString& action);

    [[nodiscard]] METADATA_TAG GetField() const { return GetFields().front(); } // once it was accepted
};
