// CBatchProcessOption: the wizard's page for where and how the new files are written.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Products/Mirell/BatchProcess/Wizard/BatchProcessRun.h"

class CBatchFolderForm;
class CEncodeOptionsForm;
class CMirellNumericEdit;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QScrollArea;
class QToolButton;

class CBatchProcessOption final : public CMirellPropertyPage {
    Q_OBJECT

public:
    explicit CBatchProcessOption(BatchProcessRun& run);
    ~CBatchProcessOption() override;

    void OnSetActive() override;
    bool OnWizardNext() override;
    bool OnWizardBack() override;

private:
    [[nodiscard]] QWidget* MakeForm();
    [[nodiscard]] QWidget* MakeTemplateField();
    void ShowFormat();
    void ShowDepths();
    void ShowExample();
    void ShowInsertMenu();
    [[nodiscard]] orv::FilterValues Read() const;
    [[nodiscard]] uint32_t GetFormat() const;

    BatchProcessRun& m_run;
    CBatchFolderForm* m_folder = nullptr;
    QComboBox *m_naming = nullptr, *m_numbering = nullptr, *m_format = nullptr, *m_depth = nullptr;
    QComboBox* m_templates = nullptr; // the last ones, below the field
    QLineEdit* m_template = nullptr;
    QToolButton* m_insert = nullptr;
    CMirellNumericEdit* m_firstNumber = nullptr;
    QLabel* m_example = nullptr;
    QCheckBox *m_metadata = nullptr, *m_sound = nullptr, *m_date = nullptr, *m_catalogData = nullptr;
    QScrollArea* m_optionsArea;
    CEncodeOptionsForm* m_options = nullptr; // made anew for each format
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_examples;
};
