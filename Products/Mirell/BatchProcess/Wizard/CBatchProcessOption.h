// CBatchProcessOption: the wizard's page for where and how the new files are written.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Products/Mirell/BatchProcess/Wizard/BatchProcessRun.h"

class CBatchFolderForm;
class CEncodeOptionsForm;
class CLettersEdit;
class CMirellNumericEdit;
class CNameTemplateField;
class QCheckBox;
class QComboBox;
class QLabel;
class QScrollArea;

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
    void ShowFormat(const QByteArray& options); // without any: the last ones of the format
    void RememberOptions() const;
    void ShowDepths();
    void ShowExample();
    [[nodiscard]] orv::FilterValues Read() const;
    [[nodiscard]] uint32_t GetFormat() const;
    [[nodiscard]] bool CountsWithDigits() const;

    BatchProcessRun& m_run;
    CBatchFolderForm* m_folder = nullptr;
    QComboBox *m_naming = nullptr, *m_numbering = nullptr, *m_format = nullptr, *m_depth = nullptr;
    CNameTemplateField* m_template = nullptr;
    CMirellNumericEdit* m_firstNumber = nullptr;
    CLettersEdit* m_firstLetters = nullptr;
    QLabel* m_example = nullptr;
    QCheckBox *m_metadata = nullptr, *m_sound = nullptr, *m_date = nullptr, *m_catalogData = nullptr;
    QScrollArea* m_optionsArea;
    CEncodeOptionsForm* m_options = nullptr; // made anew for each format
    uint32_t m_shownFormat = 0;              // the one that they belong to
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_examples;
};
