// CImportDialog: people choose what is imported from a card or folder, and how.
//
//     CImportDialog dialog(frame, found, options);
//     if (dialog.exec() == QDialog::Accepted) Start(dialog.MakeSession());
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Import/Dialog/CImportChoice.h"
#include "Products/Mirell/Import/KnownCard.h"
#include "Products/Mirell/Import/Run/CImportSession.h"

class CImportFLController;
class CImportOptionsPane;
class QComboBox;
class QLabel;
class QToolButton;

struct FoundForImport {
    CDataManager& data;
    ImportSource source;
    std::shared_ptr<IImportController> controller;
    std::vector<ImportItem> items;
    std::optional<KnownCard> card{};
};

class CImportDialog : public CMirellDialog {
    Q_OBJECT

public:
    CImportDialog(QWidget* owner, FoundForImport found, const PlaceholderStyle& placeholders);
    ~CImportDialog() override;

    [[nodiscard]] std::shared_ptr<CImportSession> MakeSession() const;

    void accept() override; // when all can begin

private:
    QWidget* MakeHead();
    void ShowChoice();
    [[nodiscard]] bool MayStart();
    [[nodiscard]] bool MayMakeMissingFolders(const ImportSettings& settings);

    CDataManager& m_data;
    const ImportSource m_source;
    const std::shared_ptr<IImportController> m_controller;
    const PlaceholderStyle m_placeholders;
    CImportChoice m_choice;
    CImportFLController* m_list;
    CImportOptionsPane* m_options;
    QComboBox* m_which;
    QToolButton* m_onlyChosen;
    QLabel* m_sum;
    QPushButton* m_import;
};
