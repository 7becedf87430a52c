// CPreviewCtrl: shows one entry as large as there is room: in the preview pane, above the film strip, on another
// screen.
//
// It waits a moment before it reads the file, so that who walks fast through a list decodes only the last picture.
// Until the picture is there, the list's thumbnail stands in. It follows the list by itself: the item with the focus,
// or the one under the pointer while Ctrl is held.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/Observable.h"

#include <QBasicTimer>
#include <QWidget>

class CPlugInView;
class IBrowser;

namespace orv {
class ImageView;
struct ViewPage;
} // namespace orv

class CPreviewCtrl
    : public QWidget
    , private orv::Observer {
    Q_OBJECT

public:
    static constexpr int FitMode = 4; // of "PreviewMode"; below it 100 %, 50 % and so on
    enum class Ground { Pane, Canvas, Screen };
    CPreviewCtrl(IBrowser& browser, Ground ground, QWidget* parent);
    ~CPreviewCtrl() override;

    [[nodiscard]] const orv::ViewPage& GetPage() const;
    [[nodiscard]] bool IsLoading() const;

    static void ShowMenu(IBrowser& browser, const char* list, QPoint globalPosition);

Q_SIGNALS:
    void EntryChanged(const DirEntryRefCountPtr& entry); // also when its file changed
    void ImageChanged();                                 // other pixels: for histograms
    void DoubleClicked();                                // on a screen of its own; elsewhere it opens the picture

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void changeEvent(QEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void FollowList();
    void LoadEntry();
    void LoadSmallPicture(); // of a file that is too far away
    void ShowFilm();         // when people want them to play here
    [[nodiscard]] QColor GetGround() const;
    void ApplyViewSettings();
    void ApplyZoomMode();
    void OnPageChanged();

    IBrowser& m_browser;
    const Ground m_ground;
    orv::ImageView* m_view;
    CPlugInView* m_film;
    DirEntryRefCountPtr m_hot;
    DirEntryRefCountPtr m_entry; // to be shown
    DirEntryRefCountPtr m_loaded;
    QBasicTimer m_delay;
    orv::UiPort m_port{this};
};
