// CManageLUTsDlg: takes colour tables off the list of those that were used lately, as many as one likes. Their files
// stay.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

#include <QStringList>

#include <memory>
#include <vector>

class CManageLUTsDlg final : public CMirellDialog {
public:
    // `used` is ticked already. Answers the files that left the list.
    static QStringList Run(QWidget* owner, const QString& used = {});

private:
    struct CListNode;

    CManageLUTsDlg(QWidget* owner, const QString& used);
    ~CManageLUTsDlg() override;

    std::vector<std::unique_ptr<CListNode>> m_nodes;
};
