// COnlineTransferStatusListBox: the uploads or the downloads, each with how far it is and buttons for what can be done.
#pragma once

#include "Common/Catalog/Browse/CImageCache.h"
#include "Common/ThemeLib/List/GroupingListView.h"
#include "Common/Threads/MessageTarget.h"
#include "Products/Mirell/Online/Model/OnlineTransfers.h"

class CDataManager;

class COnlineTransferStatusListBox final
    : public GroupingListView
    , private orv::MessageTarget {
    Q_OBJECT

public:
    COnlineTransferStatusListBox(const QString& name, CDataManager& dataManager);
    ~COnlineTransferStatusListBox() override;

    void Show(std::vector<OnlineTransfer> transfers); // by their ids; who is selected stays so
    [[nodiscard]] const std::vector<OnlineTransfer>& GetTransfers() const { return m_transfers; }
    [[nodiscard]] std::vector<uint32_t> GetSelected(TransferAction action) const; // those that allow it

    [[nodiscard]] QString GetRowText(int row) const override;

Q_SIGNALS:
    void ActionClicked(uint32_t id, TransferAction action);
    void MenuRequested(QPoint globalPosition);

protected:
    void DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state) override;
    void DrawEmpty(QPainter& painter, const QRect& rect) override;
    bool PressItemMark(int row, QMouseEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    [[nodiscard]] std::optional<TransferAction> ActionAt(int row, QPoint point) const;
    void WantThumbnails();
    [[nodiscard]] DirEntryRefCountPtr EntryOf(const OnlineTransfer& transfer);

    CDataManager& m_dataManager;
    std::vector<OnlineTransfer> m_transfers;
    std::map<QString, DirEntryRefCountPtr> m_files; // of local paths that were seen
    orv::UiPort m_port{this};
    CImageCache m_thumbnails{{*this, m_port}};
};
