// CViewerStatus: what the status bar of the View window tells of the current picture, with its stars, label and tag.
//
// What needs the catalog or the file is read by a worker once the person has stopped at a picture.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

#include <QTimer>

class CImageViewWnd;
class CModeFrameWnd;
class CRatingCtrl;
class IViewerHost;
namespace orv {
class COptions;
}

// Behind its name: "*" when it has develop settings, "^" when a RAW file is shown as the camera's own preview.
[[nodiscard]] QString GetNameMark(const IDirEntry& entry, orv::COptions& options);

class CViewerStatus : public QObject {
    Q_OBJECT
public:
    struct Place { // of the picture in its window
        DirEntryRefCountPtr entry;
        int index = -1, count = 0;
        bool showsFullPath = false;
        bool isLocked = false; // zoom or position, for the next pictures
    };

    CViewerStatus(IViewerHost& host, CImageViewWnd& view);
    ~CViewerStatus() override;

    void SetActive(bool isActive); // else the status bar is another sub-mode's
    void Show(Place place);
    void Reread(); // the picture's values have changed

private:
    struct Details {
        QString size, date, exposure, caption;
        int rating = 0, label = 0;
    };
    void Read();
    void Update();
    [[nodiscard]] QString DescribePicture() const;
    [[nodiscard]] QString DescribePointer() const;
    [[nodiscard]] QString DescribeDecoding() const;

    CModeFrameWnd& m_frame;
    CImageViewWnd& m_view;
    CRatingCtrl* m_marks;
    bool m_isActive = false;
    Place m_place;
    Details m_details;
    std::optional<QPointF> m_pointer; // while Shift is held
    QTimer m_rests;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
