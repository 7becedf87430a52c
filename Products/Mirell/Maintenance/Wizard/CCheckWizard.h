// CCheckWizard: brings records to files that others have moved, finds those of files that are gone, and makes the
// catalog smaller and faster.
#pragma once

#include "Common/Catalog/Model/MissingFiles.h"
#include "Common/ThemeLib/CMirellWizard.h"

class QCheckBox;
class QLabel;
class QPlainTextEdit;

class CCheckWizard : public CMirellWizard {
    Q_OBJECT

public:
    CCheckWizard(QWidget* owner, CDataManager& dataManager);

    [[nodiscard]] bool HasRemoved() const { return m_hasRemoved; } // the program has to start again

private:
    void AddChoicePage();
    void AddSearchPage();
    void AddMissingPage();
    void AddWorkPage();
    void AddFinishPage();

    CDataManager& m_dataManager;
    CDatabaseAccess& m_database;
    MovedFiles m_moved;
    std::optional<MissingFiles> m_missing; // nothing: the search failed
    bool m_removes = false, m_hasRemoved = false, m_isDone = false, m_wasCancelled = false;

    QCheckBox *m_finds = nullptr, *m_optimises = nullptr, *m_isAgreed = nullptr;
    QLabel *m_count = nullptr, *m_unread = nullptr;
    QPlainTextEdit* m_files = nullptr;
};
