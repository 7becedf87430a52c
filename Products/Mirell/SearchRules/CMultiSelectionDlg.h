// CMultiSelectionDlg: several of a long list of names.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

#include <cstdint>
#include <vector>

class QListWidget;

class CMultiSelectionDlg : public CMirellDialog {
    Q_OBJECT

public:
    CMultiSelectionDlg(QWidget* owner, const QString& title);

    void AddItem(int64_t id, const QString& name);
    void SetChosen(const std::vector<int64_t>& ids);
    [[nodiscard]] std::vector<int64_t> GetChosen() const;

private:
    QListWidget* m_list;
};
