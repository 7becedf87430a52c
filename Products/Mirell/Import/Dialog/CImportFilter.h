// CImportFilter: a button that opens the days and kinds of files, to tick a whole group at once.
#pragma once

#include "Common/Catalog/Folders/FieldPlaceholders.h"

#include <QPushButton>

class CImportChoice;
class QTabBar;
class QTreeWidget;

class CImportFilter : public QPushButton {
    Q_OBJECT

public:
    CImportFilter(CImportChoice& choice, std::optional<WrittenDateFormat> dates); // none: as the system writes them

private:
    void Fill();
    void ShowChecks();

    CImportChoice& m_choice;
    const std::optional<WrittenDateFormat> m_dates;
    QTabBar* m_mode;
    QTreeWidget* m_list;
    std::vector<std::vector<int>> m_groups; // the items of each row below the first
};
