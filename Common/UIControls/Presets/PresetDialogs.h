// What every window with presets needs: naming and tidying them, their menus, and saying what went wrong.
#pragma once

#include "Common/Presets/CORVPresetManager.h"
#include "Common/ThemeLib/CMirellDialog.h"

class QAction;
class QLineEdit;
class QListWidget;
class QMenu;

// True when it worked; else the person is told, with the name of the preset or category.
bool ReportPresetResult(QWidget* owner, orv::PresetResult result, const QString& name);

// Asks for a name that is still free. Only letter case may change without the old name counting as taken.
class CPresetOrCategoryDlg : public CMirellDialog {
    Q_OBJECT
public:
    enum class Purpose { NewCategory, RenameCategory, RenamePreset };

    CPresetOrCategoryDlg(QWidget* owner, Purpose purpose, QStringList takenNames, const QString& name = {});
    [[nodiscard]] QString GetName() const;

    void accept() override;

private:
    Purpose m_purpose;
    QStringList m_takenNames;
    QLineEdit* m_name;
};

struct PresetEditEntry {
    QString name;
    QString newName = {}; // empty: it stays
    bool deleted = false;
};

// Lists names to be renamed and deleted; it changes nothing itself.
class CManagePresetsDialog : public CMirellDialog {
    Q_OBJECT
public:
    CManagePresetsDialog(QWidget* owner, const QStringList& names);
    [[nodiscard]] const std::vector<PresetEditEntry>& GetEntries() const { return m_entries; }

private:
    void DeleteCurrent();
    void Rename(int row, const QString& name);

    std::vector<PresetEditEntry> m_entries;
    QListWidget* m_list;
};

// That dialog for the presets of a type, and what was decided in it.
void ManagePresets(QWidget* owner, orv::CORVPreset::PresetTypes type,
    orv::CORVPresetManager& manager = orv::CORVPresetManager::Instance());

// Puts the presets of a type before an item, or at the end; an item's data is the preset's command in that window.
// False when there are none.
bool FillPresetMenu(QMenu* menu, QAction* before, orv::CORVPreset::PresetTypes type, orv::PresetFrame frame,
    const std::function<void(const orv::PresetPtr&)>& chosen,
    orv::CORVPresetManager& manager = orv::CORVPresetManager::Instance());
// A submenu for each type that has commands in that window: for choosing keys.
bool BuildPresetSubmenus(
    QMenu* menu, orv::PresetFrame frame, orv::CORVPresetManager& manager = orv::CORVPresetManager::Instance());
