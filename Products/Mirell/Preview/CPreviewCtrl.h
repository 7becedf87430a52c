// CPreviewCtrl: shows one entry as large as there is room: in the preview pane, and above the film strip.
//
// It waits a moment before it reads the file, so that who walks fast through a list decodes only the last picture.
// Until the picture is there, the list's thumbnail stands in. Its menu ends with the actions that others add to it.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

#include <QBasicTimer>
#include <QWidget>

class IBrowser;

namespace orv {
class ImageView;
struct ViewPage;
} // namespace orv

class CPreviewCtrl : public QWidget {
    Q_OBJECT

public:
    CPreviewCtrl(IBrowser& browser, QWidget* parent);

    void ShowEntry(const DirEntryRefCountPtr& entry); // empty, or no picture: nothing is shown
    void Reload();                                    // the file has changed
    [[nodiscard]] const orv::ViewPage& GetPage() const;

Q_SIGNALS:
    void ImageChanged(); // other pixels: for histograms

protected:
    void showEvent(QShowEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void LoadEntry();
    void ApplyZoomMode();

    IBrowser& m_browser;
    orv::ImageView* m_view;
    DirEntryRefCountPtr m_entry; // to be shown
    DirEntryRefCountPtr m_loaded;
    QBasicTimer m_delay;
};
