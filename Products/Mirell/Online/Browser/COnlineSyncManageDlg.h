// COnlineSyncManageDlg: all folders that are kept the same here and online.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class COnlineModel;
class QLabel;
class QPushButton;
class QTreeWidget;

class COnlineSyncManageDlg final : public CMirellDialog {
    Q_OBJECT

public:
    COnlineSyncManageDlg(QWidget* owner, COnlineModel& model);

private:
    void RefreshPairList();
    void ShowSelectedPair();
    void Edit(int id);                         // 0: a new one
    [[nodiscard]] int GetSelectedPair() const; // 0: none

    COnlineModel& m_model;
    QTreeWidget* m_pairs;
    QLabel* m_facts;
    QPushButton *m_edit, *m_remove, *m_synchronise;
};
