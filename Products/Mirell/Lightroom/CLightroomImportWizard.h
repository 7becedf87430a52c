// CLightroomImportWizard: asks for a Lightroom catalog and what to take over from it, and does that.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Products/Mirell/Lightroom/Engine/LightroomImport.h"

class QCheckBox;
class QLabel;
class QLineEdit;

class CLightroomImportWizard : public CMirellWizard {
    Q_OBJECT

public:
    CLightroomImportWizard(QWidget* owner, CDataManager& data);

private:
    void AddIntroPage();
    void AddOptionsPage();
    void AddConfirmPage();
    void AddProgressPage();
    void AddResultPage();
    void Browse();
    [[nodiscard]] QString GetPath() const;
    [[nodiscard]] bool CheckOptions();

    CDataManager& m_data;
    LightroomChoice m_choice;
    LightroomReport m_report;

    QLineEdit* m_path = nullptr;
    QCheckBox *m_ratings = nullptr, *m_labels = nullptr, *m_collections = nullptr, *m_keywords = nullptr;
    QLabel* m_summary = nullptr;
};
