// COnlineTransferStatusWnd: the uploads and downloads of the account. People leave it open beside their work.
//
// It looks at the queues twice a second while it is seen, so a thousand changes cost no more than one.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Online/Model/OnlineTransfers.h"

#include <QBasicTimer>
#include <QPointer>

class CDataManager;
class COnlineTransferStatusListBox;
class QMenu;
class QTabWidget;

class COnlineTransferStatusWnd final : public CMirellDialog {
    Q_OBJECT

public:
    // There is one. A second call, by a command that shows its state, hides it.
    static void Toggle(QWidget* owner, CDataManager& dataManager, IOnlineTransfers& transfers);
    static void Forget() { delete s_open; } // the transfers are going: another storage has come
    [[nodiscard]] static bool IsShown() { return s_open && s_open->isVisible(); }

    COnlineTransferStatusWnd(QWidget* owner, CDataManager& dataManager, IOnlineTransfers& transfers);

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    struct Page {
        TransferKind kind;
        QString title;
        COnlineTransferStatusListBox* list;
    };
    void AddPage(TransferKind kind, const QString& title, CDataManager& dataManager);
    void AddButtons();
    void Refresh();
    void UpdateButtons();
    void Apply(TransferAction action); // to the selected ones
    void ShowMenu(QPoint globalPosition);
    [[nodiscard]] const Page& Current() const;

    static inline QPointer<COnlineTransferStatusWnd> s_open;

    IOnlineTransfers& m_transfers;
    QTabWidget* m_tabs;
    std::vector<Page> m_pages;
    std::vector<std::pair<TransferAction, QPushButton*>> m_actions;
    QPushButton *m_clear, *m_selectAll;
    uint64_t m_shownRevision = UINT64_MAX;
    QBasicTimer m_looking;
};
