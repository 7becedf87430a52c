// CAdvancedFileListCtrl: shows a listing as thumbnails, tiles, icons, a list or details, in groups or without.
//
// It draws and reports; every answer about an entry comes from its controller. What mouse and keyboard do is
// GroupingListView's.
#pragma once

#include "Products/Mirell/FileList/CFileListControllerBase.h"
#include "Products/Mirell/FileList/CThumbnail.h"

class CEZSnakeCtrl;
class FileListHeader;

class CAdvancedFileListCtrl : public GroupingListView {
    Q_OBJECT

public:
    CAdvancedFileListCtrl(CFileListControllerBase& controller, QWidget* parent);
    ~CAdvancedFileListCtrl() override;

    virtual void ApplyViewMode(); // after a change of style, thumbnail size or shown texts
    void RebuildRows();           // from the controller's groups; groups that were collapsed stay so
    [[nodiscard]] int FindGroup(const QString& title) const; // the row of its header, or -1
    void RebuildColumns();
    void AutoSizeAllColumns();                // a moment later each is as wide as its texts
    [[nodiscard]] int GetStripHeight() const; // of one line of thumbnails with the scroll bar
    // What has the focus wasn't chosen by anybody: the first arrow key chooses it, and doesn't pass it over.
    void OfferFocus() { m_isFocusOffered = true; }

    void ShowBusyIndicator(bool busy);   // after a moment: most folders are there before
    void SetTitle(const QString& title); // above an ungrouped list
    void SetEmptyMessage(const QString& text);

    [[nodiscard]] QString GetRowText(int row) const override;

Q_SIGNALS:
    void SortRequested(int field);

protected:
    void ShowAs(ListMode mode, QSize cell); // with thumbnails for it

    void DrawGround(QPainter& painter, const QRect& area) override;
    void DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state) override;
    void DrawHeading(QPainter& painter, const QRect& rect) override;
    void DrawEmpty(QPainter& painter, const QRect& rect) override;
    [[nodiscard]] bool HitsItem(int row, QPoint point) const override;
    bool PressItemMark(int row, QMouseEvent* event) override;
    void BeginDrag() override;
    [[nodiscard]] bool DragsWithRightButton() const override { return true; }

    [[nodiscard]] QRect GetLabelRect(int row) const override;
    [[nodiscard]] QString GetLabelText(int row) const override;
    bool CommitLabelEdit(int row, const QString& text, EditEnd end) override;
    [[nodiscard]] bool EditsOnClick() const override;

    void changeEvent(QEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void timerEvent(QTimerEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    [[nodiscard]] ThumbnailLayout GetThumbnailLayout() const;
    void DrawGroundOf(QPainter& painter, const QRect& rect, const IDirEntry& entry) const;
    void DrawDetails(QPainter& painter, const QRect& rect, int row, ListRowState state);
    void DrawCell(QPainter& painter, QRect cell, int field, const IDirEntry& entry) const; // with the painter's pen
    void DrawListItem(QPainter& painter, const QRect& rect, int row, ListRowState state);
    void DrawIconItem(QPainter& painter, const QRect& rect, int row, ListRowState state);
    [[nodiscard]] QRect GetCellRect(const QRect& row, int column) const; // of details, by the column's visual index
    [[nodiscard]] QRect GetPictureCell(const QRect& row) const; // where the icon or thumbnail before the name begins
    [[nodiscard]] int GetNameIndent() const;
    [[nodiscard]] QRect GetNameRect(int row) const;
    [[nodiscard]] bool ShortensName(int row) const;
    [[nodiscard]] int GetListColumnWidth() const;
    void AutoSizeColumns(const std::vector<int>& fields);
    void FitColumnsIfWanted();
    [[nodiscard]] std::optional<MarkHit> HitMark(int row, QPoint point) const;
    void ReportHotItem(int row);
    void ShowContextMenu(QPoint point);
    void ShowInfoTip(const QHelpEvent& event);
    void PlaceHeader();
    void TrackDrop(QDropEvent* event);
    void EndDrop();
    [[nodiscard]] int PlaceAt(QPoint point) const;

    CFileListControllerBase& m_controller;
    CThumbnail m_thumbnail;
    FileListHeader* m_header;
    CThumbnailInfoTips* m_infoTip;
    CEZSnakeCtrl* m_busy = nullptr;
    QBasicTimer m_busyDelay;
    bool m_isBusy = false;
    int m_placeRow = -1;    // before which dragged items would go
    int m_reportedRow = -1; // to the controller, as the hot item
    bool m_markWasPressed = false;
    bool m_menuWaits = false; // for the release of the right button
    bool m_isFocusOffered = false;
    DirEntryRefCountPtr m_marked;       // onto which dragged items would go
    bool m_hasChangedUnderDrag = false; // since the pointer moved with them
    QString m_title;
    QString m_emptyMessage;
    QStringList m_groupTitles;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
