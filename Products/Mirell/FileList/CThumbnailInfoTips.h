// CThumbnailInfoTips: the tip of an item in a list of files: its picture, larger than in the list, with facts below.
//
// A folded group's tip shows its first pictures side by side.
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

// What people want to see of the item under the pointer.
struct TipChoice {
    bool isShown = false, hidesItself = false, hasPicture = false, hasTexts = false;
    std::vector<int> fields; // metadata fields, below the name
};

struct InfoTip {
    struct Picture {
        DirEntryRefCountPtr entry;
        QImage image = {}; // the one that is there already
    };
    std::vector<Picture> pictures; // none: no tip
    QSize pictureBox;              // each fits into it; empty: they aren't wanted
    QString title;                 // above several pictures, which then have their names below them
    QString count;                 // behind the title
    QStringList lines;             // below the picture, the name first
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
    void LoadPictures();
    void Place();
    [[nodiscard]] QSize GetPictureSize() const;
    [[nodiscard]] QSize GetInsideSize() const;
    void DrawEntry(QPainter& painter, const QRect& inside) const;
    void DrawEntries(QPainter& painter, const QRect& inside) const;

    InfoTip m_tip; // without pictures: none is shown
    QPoint m_pointer;
    QRect m_item;
    QBasicTimer m_hiding;
    orv::UiPort m_port{this};
    orv::ThreadId m_loader = 0;
    orv::CThreadStore m_threads;
};
