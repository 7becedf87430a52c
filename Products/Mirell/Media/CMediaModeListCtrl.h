// CMediaModeListCtrl: the pictures of a Media window in justified rows, or one a page.
//
// A double click, Enter or the slider's end leads from one to the other, and back to the same place. A film plays on
// its page. There the wheel and the scroll bar go from picture to picture.
#pragma once

#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Media/CMediaModeListController.h"

class CPlugInView;

class CMediaModeListCtrl final : public CAdvancedFileListCtrl {
    Q_OBJECT

public:
    CMediaModeListCtrl(CMediaModeListController& controller, QWidget* parent);

    void ApplyViewMode() override;
    void ToggleOnePicture(); // of the focused item
    void StopPlayback();
    [[nodiscard]] int GetFirstVisibleGroup() const; // -1 without any
    void GoToGroup(int group);

protected:
    void DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state) override;
    [[nodiscard]] int GetFlowItemWidth(int row) const override;
    [[nodiscard]] bool SkipsGroupHeaders() const override { return true; }
    [[nodiscard]] bool HitsItem(int row, QPoint point) const override;
    bool PressItemMark(int, QMouseEvent*) override { return false; }

    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void timerEvent(QTimerEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void DrawPage(QPainter& painter, const QRect& rect, int row) const;
    void DrawPlaceholder(QPainter& painter, const QRect& rect, int row) const;
    void DrawPlayMark(QPainter& painter, const QRect& picture, int side) const;
    [[nodiscard]] bool ShowsOnePicture() const { return Mode() == ListMode::Rows; }
    [[nodiscard]] int FindNeighbour(int row, int direction) const; // an item; the same one at the end
    void TurnPages(int count);
    void Settle(); // the focused picture on its page
    void Play(int row);

    CMediaModeListController& m_controller;
    CPlugInView* m_player = nullptr; // from the first film on

    std::pair<int, QPoint> m_topBefore{-1, {}}; // the first row in view and its place, before one picture was shown

    QBasicTimer m_settling, m_clicked;
    bool m_isFocusAhead = false; // it has moved, and the view follows; else the other way round
    int m_wheelAngle = 0;
};
