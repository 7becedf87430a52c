// CMetadataPresetsMainDlg: people make and change metadata presets, and choose one.
//
//     CMetadataPresetsMainDlg dialog(this, dataManager);
//     if (dialog.exec() == QDialog::Accepted)
//         Apply(dialog.GetChosenPresetName());          // empty: none
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/MetadataPresets/CMetadataPreset.h"

class CDataManager;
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
    QWidget* MakeFields(const CDataManager& dataManager);
    QWidget* MakeField(size_t index, const CDataManager& dataManager);
    void ShowPreset();
    void ShowMenu(QWidget* button);
    void Import();
    void Export();
    [[nodiscard]] bool MayLoseChanges();
    [[nodiscard]] bool SettleChanges(); // false: the person goes on changing

    CMetadataPreset m_preset;
    std::vector<std::function<void()>> m_showField;
    CPresetControl* m_presets;
};
