// CThumbnailInfoTips: the tip of an item in a list of files: its picture, larger than in the list, with facts below.
//
// The list's thumbnail stands in until a worker has made the larger picture. The tip goes with any key, click or turn
// of the wheel, and when the pointer leaves the item.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

#include <QBasicTimer>
#include <QImage>
#include <QStringList>
#include <QWidget>

struct InfoTip {
    DirEntryRefCountPtr entry;
    QStringList lines; // the name first
    QSize pictureBox;  // the picture fits into it; empty: none is wanted
    QImage picture;    // the one that is there already
    bool hidesItself = false;
};

class CThumbnailInfoTips : public QWidget {
    Q_OBJECT

public:
    explicit CThumbnailInfoTips(QWidget* list);
    ~CThumbnailInfoTips() override;

    void ShowTip(const InfoTip& tip, QPoint pointer, const QRect& item); // both on the screen
    void Dismiss();

    // Below the pointer, above it where there is no room, and always on the screen.
    [[nodiscard]] static QRect ChoosePlace(QSize size, QPoint pointer, const QRect& screen);

protected:
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void LoadPicture();
    void Place();
    [[nodiscard]] QSize GetPictureSize() const;

    InfoTip m_tip; // without an entry: none is shown
    QPoint m_pointer;
    QRect m_item;
    QBasicTimer m_hiding;
    orv::UiPort m_port{this};
    orv::ThreadId m_loader = 0;
    orv::CThreadStore m_threads;
};
