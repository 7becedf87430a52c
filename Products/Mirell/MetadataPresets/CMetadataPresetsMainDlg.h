// CMetadataPresetsMainDlg: people make and change metadata presets, and choose one.
//
//     CMetadataPresetsMainDlg dialog(this, dataManager);
//     if (dialog.exec() == QDialog::Accepted)
//         Apply(dialog.GetChosenPresetName());          // empty: none
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/MetadataPresets/CMetadataPreset.h"

class CDataManager;
class CMetadataPresetForm;
class CPresetControl;
class QMenu;

class CMetadataPresetsMainDlg : public CMirellDialog {
    Q_OBJECT

public:
    // `action`: the name of the button that ends it.
    CMetadataPresetsMainDlg(QWidget* owner, const CDataManager& dataManager, const QString& action = {});
    [[nodiscard]] QString GetChosenPresetName() const;

    void accept() override; // asks about changes that weren't saved

private:
    void ShowMenu(QWidget* button);
    void Import();
    void Export();
    [[nodiscard]] bool MayLoseChanges();
    [[nodiscard]] bool SettleChanges(); // false: the person goes on changing

    CMetadataPreset m_preset;
    CMetadataPresetForm* m_form;
    CPresetControl* m_presets;
};
