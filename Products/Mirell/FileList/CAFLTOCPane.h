// CAFLTOCPane: the table of contents, left of the file list.
//
// Its right edge is dragged to another width. Unpinned it is a narrow strip that slides over the list when the pointer
// rests on it. It lies over the place that its owner keeps free for it, and keeps width and pin for the next run.
#pragma once

#include "Common/Utils/RegKey.h"

#include <QBasicTimer>
#include <QVariantAnimation>
#include <QWidget>

class GroupingListView;
class QToolButton;

class CAFLTOCPane : public QWidget {
    Q_OBJECT

public:
    static constexpr int StripWidth = 7;
    CAFLTOCPane(GroupingListView* list, orv::RegKey settings, QWidget* parent);

    [[nodiscard]] int GetLayoutWidth() const; // what the list has to leave it
    void SetAutoHide(bool autoHide);
    void Reveal(); // an unpinned pane slides open, and shut again when it isn't used

Q_SIGNALS:
    void LayoutWidthChanged();
    void CloseClicked();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void enterEvent(QEnterEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void SlideTo(int width);
    void ShowPin();

    const orv::RegKey m_settings;
    QWidget* m_content;
    QToolButton* m_pin;
    int m_openWidth;
    bool m_autoHide;
    QBasicTimer m_reveal, m_watchLeave;
    QVariantAnimation m_slide;
};
