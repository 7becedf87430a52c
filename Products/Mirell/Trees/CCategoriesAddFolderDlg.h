// CCategoriesAddFolderDlg: asks what a folder that is given a category stands for.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/CatalogItems/AssignmentJob.h"

class QButtonGroup;

class CCategoriesAddFolderDlg : public CMirellDialog {
    Q_OBJECT

public:
    CCategoriesAddFolderDlg(QWidget* owner, const QString& category);

    [[nodiscard]] FolderChoice GetChoice() const;

private:
    QButtonGroup* m_choices;
};
