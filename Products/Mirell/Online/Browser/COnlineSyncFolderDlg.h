// COnlineSyncFolderDlg: a folder here, the online folder that is kept the same, and how pictures go there.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Online/Model/COnlineSyncList.h"

class COnlineModel;
class QComboBox;
class QLineEdit;

// The person is told when it can't be: the program keeps files of its own there.
[[nodiscard]] bool MaySynchronise(QWidget* owner, const QString& localFolder);

[[nodiscard]] bool IsFolderThere(QWidget* owner, const QString& localFolder); // shows that it waits for a slow disk

class COnlineSyncFolderDlg final : public CMirellDialog {
    Q_OBJECT

public:
    COnlineSyncFolderDlg(QWidget* owner, COnlineModel& model, const COnlineSyncFolderRec& pair, bool isNew);

    [[nodiscard]] const COnlineSyncFolderRec& GetPair() const { return m_pair; } // once it was accepted
    [[nodiscard]] bool SynchronisesNow() const;

protected:
    void accept() override;

private:
    void Browse();
    void Propose(const QString& localFolder);

    const COnlineSyncList& m_pairs;
    COnlineSyncFolderRec m_pair;
    QLineEdit *m_local, *m_online;
    QComboBox* m_uploadType;
    QCheckBox* m_now = nullptr; // of a new pair
};
