// CDevelopSettingsDlg: which of a picture's develop settings are meant, to copy them or to keep them as a preset.
//
// Each value of the groups that hold several can be chosen by itself. What was chosen last is offered again, also after
// the program's next start. Red eyes belong to one picture, and are never among them.
#pragma once

#include "Common/PImage/Develop/Settings/DevelopGroupSelection.h"
#include "Common/Presets/CORVPreset.h"
#include "Common/ThemeLib/CMirellDialog.h"

#include <optional>
#include <vector>

class QCheckBox;
class QComboBox;

namespace orv {

class CDevelopSettingsDlg : public CMirellDialog {
    Q_OBJECT
public:
    CDevelopSettingsDlg(QWidget* owner, const QString& title, const QString& action);

    void OfferChoice(std::optional<DevelopGroupSelection> selected = {}); // without it: all belong together
    // Those of this type are offered to be replaced, which is asked about.
    void AskForPresetName(CORVPreset::PresetTypes type);

    [[nodiscard]] DevelopGroupSelection GetSelection() const;
    [[nodiscard]] QString GetPresetName() const;

    void accept() override;

private:
    struct Choice {
        QCheckBox* check;
        DevelopGroupSelection selects;
    };
    void UpdateAction();

    std::vector<Choice> m_choices;
    QComboBox* m_name = nullptr;
    CORVPreset::PresetTypes m_type{};
    QPushButton* m_action;
};

} // namespace orv
