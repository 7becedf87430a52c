// CChosenItems: the pictures that a person has chosen for something, in their order, with the buttons that change it.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/SelectItems/CSelectItemsFileList.h"

#include <QWidget>

class QHBoxLayout;
class QLabel;
class QPushButton;
class QToolButton;

class CChosenItems : public QWidget {
    Q_OBJECT

public:
    explicit CChosenItems(IBrowser& browser, CSelectItemsFileList::Role role = CSelectItemsFileList::Role::Choice);
    ~CChosenItems() override;

    [[nodiscard]] CSelectItemsFileList& List() const { return *m_list; }
    [[nodiscard]] CDirRefTable GetEntries() const { return m_list->GetGroups()->GetAllEntries(); }
    void Add(const CDirRefTable& entries) { m_list->SetEntries(entries); } // those that can be chosen

Q_SIGNALS:
    void Changed(); // the pictures, or which of them are selected

protected:
    bool eventFilter(QObject* list, QEvent* event) override;
    [[nodiscard]] QHBoxLayout* Buttons() const { return m_buttons; }

private:
    void Step(int direction); // moves the selected ones
    void UpdateButtons();

    const std::unique_ptr<CSelectItemsFileList> m_list;
    QHBoxLayout* const m_buttons;
    QLabel* m_count;
    QPushButton* m_remove;
    QToolButton *m_up, *m_down, *m_preview;
};
