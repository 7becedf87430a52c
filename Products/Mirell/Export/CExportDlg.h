// CExportDlg: which presets an export uses, and what they say. Every ticked one makes a copy of each picture.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Export/ExportPresets.h"

#include <map>

class IDirEntry;
class QListWidget;
class QToolButton;
class CPropsGroup;

// A part of the settings. It writes into them at once.
class CExportBaseGroup : public CFormPage {
    Q_OBJECT

public:
    explicit CExportBaseGroup(CExportSettings& settings)
        : m_settings(settings)
    {
    }
    virtual void ShowSettings() = 0;

Q_SIGNALS:
    void Changed();

protected:
    CExportSettings& m_settings;
};

class CExportDlg : public CMirellDialog {
    Q_OBJECT

public:
    struct Context {
        int pictureCount = 1;
        bool offersDeveloping = true;       // not for pictures that are open in a window
        QString action = {};                // "Export" unless it says otherwise
        const IDirEntry* example = nullptr; // whose new name is shown
    };
    CExportDlg(QWidget* owner, const Context& context);

    [[nodiscard]] const std::vector<CExportSettings>& GetExportSettings() const { return m_chosen; } // once accepted

    void accept() override;
    void reject() override;

private:
    void AddGroup(const QString& title, CExportBaseGroup* group);
    void ListPresets(const QString& current);
    void OnPresetChosen();
    void UpdateButtons();
    [[nodiscard]] bool CheckSettings();
    void Save();
    void SaveAsNew();
    void Delete();
    [[nodiscard]] QString CurrentName() const;

    CExportSettings m_settings, m_stored; // of the current preset: as they are, and as they were loaded
    QString m_current;
    std::map<QString, CExportSettings> m_changed; // other presets, with what isn't saved
    QListWidget* m_list;
    QToolButton *m_save, *m_saveAsNew, *m_delete;
    std::vector<std::pair<CPropsGroup*, CExportBaseGroup*>> m_groups;
    std::vector<CExportSettings> m_chosen;
};
