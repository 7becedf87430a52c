// CResultPage: the end of a wizard: what was done, and what wasn't.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"

#include <functional>

class QLabel;
class QPlainTextEdit;
class QVBoxLayout;

class CResultPage final : public CMirellPropertyPage {
public:
    struct Result {
        QString heading{};
        QStringList details{}; // sentences
        QStringList files{};
        std::vector<std::pair<QString, QString>> links{}; // what they say, and the path or address that they open
        bool restarts = false;                            // the program does, when the wizard is closed
        bool canGoBack = false;                           // and do it again in another way
    };
    CResultPage(const QString& step, std::function<Result()> getResult);

    [[nodiscard]] bool CanGoBack() const override { return m_canGoBack; }
    [[nodiscard]] bool CanCancel() const override { return false; }
    void OnSetActive() override;

private:
    const std::function<Result()> m_getResult;
    QLabel *m_heading, *m_details;
    QVBoxLayout* m_links;
    QPlainTextEdit* m_files;
    bool m_canGoBack = false;
};

// A list of files in a page.
QPlainTextEdit* MakeFileList();
