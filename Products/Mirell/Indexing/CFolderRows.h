// CFolderRows: the list of indexed folders on the page of the options, with its buttons.
#pragma once

#include "Common/Settings/CScannerOptions.h"

#include <QWidget>

class QPushButton;
class QTreeWidget;

class CFolderRows : public QWidget {
    Q_OBJECT

public:
    using Folders = std::vector<orv::ScannerFolder>;

    // `choose` asks the person for more.
    explicit CFolderRows(std::function<Folders()> choose);

    void Show(const Folders& folders);
    [[nodiscard]] const Folders& GetFolders() const { return m_folders; }

Q_SIGNALS:
    void Changed(); // by the person

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void RemoveSelected();
    void ToggleSubfolders();

    QTreeWidget* m_list;
    QPushButton* m_remove;
    Folders m_folders; // in the order of the rows
};
