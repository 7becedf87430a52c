// CResultPage: the end of a wizard: what was done, and what wasn't.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"

#include <functional>

class QLabel;
class QPlainTextEdit;

class CResultPage final : public CMirellPropertyPage {
public:
    struct Result {
        QString heading{};
        QStringList details{}; // sentences
        QStringList files{};
        bool restarts = false; // the program does, when the wizard is closed
    };
    CResultPage(const QString& step, std::function<Result()> getResult);

    [[nodiscard]] bool CanGoBack() const override { return false; }
    [[nodiscard]] bool CanCancel() const override { return false; }
    void OnSetActive() override;

private:
    const std::function<Result()> m_getResult;
    QLabel *m_heading, *m_details;
    QPlainTextEdit* m_files;
};

// A list of files in a page.
QPlainTextEdit* MakeFileList();
