// CMetadataPropsPickerDlg: people make and change the views of the metadata page.
#pragma once

#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

class CPresetControl;
class QCheckBox;

class CMetadataPropsPickerDlg : public CMultiplePropertyPickerDialog {
    Q_OBJECT

public:
    explicit CMetadataPropsPickerDlg(QWidget* owner);

    static void ChooseView(QWidget* owner); // for all windows; each shows it when it next asks for values

    [[nodiscard]] QString GetViewName() const; // that was chosen; empty: none that is saved

    void accept() override; // asks about changes that weren't saved

private:
    [[nodiscard]] QString Read() const;
    [[nodiscard]] bool Show(const QString& values);
    void OnFieldsChanged() override;

    QCheckBox* m_notes;
    CPresetControl* m_views = nullptr; // not yet while the base class fills its tree
};
