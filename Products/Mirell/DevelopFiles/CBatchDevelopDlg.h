// CBatchDevelopDlg: the same develop settings for many pictures, and copies of them in one go.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Export/CExportSettings.h"

class QCheckBox;
class QLabel;
class QListWidget;
class QPushButton;
struct BatchCall;

class CBatchDevelopDlg : public CMirellDialog {
    Q_OBJECT
public:
    CBatchDevelopDlg(QWidget* owner, int pictureCount);

    [[nodiscard]] bool HasChoice() const; // there are presets, or settings that were used last
    [[nodiscard]] QString GetSettingsText() const;
    [[nodiscard]] std::vector<CExportSettings> GetExportSettings() const; // empty: no copies are wanted

private:
    void ShowExport();

    const int m_pictureCount;
    std::vector<CExportSettings> m_chosenExports; // here; else those of the last export count
    QListWidget* m_settings;
    QCheckBox* m_exports;
    QPushButton* m_options;
    QLabel* m_summary;
};

void DevelopSeveral(const BatchCall& call);
