// CFramePictures: goes through the pictures of a folder, and has the one that is shown.
//
// Reading folders and pictures is the work of other threads. A picture that can't be read is passed over.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "reel/PictureList.h"

#include <QImage>
#include <QObject>

// Upright, in the usual colours, and exactly as large as FitPictureRect wants it in this area, in pixels of the screen.
// Null when the file can't be read.
[[nodiscard]] QImage LoadFramePicture(const QString& path, QSize area, const std::stop_token& stop);

class CFramePictures : public QObject {
    Q_OBJECT
public:
    CFramePictures() = default;
    ~CFramePictures() override { m_port.Close(); }

    void SetArea(QSize area); // reads the shown picture again when it differs
    void SetOrder(FrameOrder order) { m_order = order; }
    void ShowFolder(const FrameFolder& folder); // from its first picture
    [[nodiscard]] const FrameFolder& GetFolder() const { return m_folder; }

    void GoOn(); // as time does: round and round
    // By hand. False at the ends, and when there are no pictures.
    bool ShowNext() { return Go(Why::Next); }
    bool ShowPrevious() { return Go(Why::Previous); }
    [[nodiscard]] bool IsLoading() const { return m_isLoading; }

    [[nodiscard]] const QImage& GetPicture() const { return m_picture; }
    [[nodiscard]] const QString& GetPath() const { return m_path; } // of the shown picture

    enum class State { Reading, HasPictures, Empty, FolderIsGone, NoneCanBeRead };
    [[nodiscard]] State GetState() const { return m_state; }

Q_SIGNALS:
    void PictureChanged(bool byItself); // GoOn has brought it
    void StateChanged();

private:
    enum class Why { Time, Next, Previous, First, Size };
    bool Go(Why why);
    enum class Place { First, Kept };
    void Scan(Place place);
    void TakeList(PictureList pictures, Place place);
    void SetState(State state);
    void Load(int index, Why why);
    void TakePicture(const QString& path, const QImage& picture, Why why, bool isGone);
    [[nodiscard]] int PickNext() const; // -1: none

    FrameFolder m_folder;
    FrameOrder m_order = FrameOrder::ByName;
    PictureList m_list;
    int m_index = -1;
    bool m_isLoading = false;
    int m_failures = 0; // one after the other
    QString m_lostPath; // its file has gone: what comes after it is next
    State m_state = State::Reading;
    std::chrono::steady_clock::time_point m_nextScan; // of a folder without pictures

    QSize m_area;
    QImage m_picture;
    QString m_path;

    orv::UiPort m_port{this};
    int m_scanNumber = 0, m_loadNumber = 0; // answers to earlier orders are dropped
    orv::CThreadStore m_scans, m_loads;     // a disk that doesn't answer holds no window
};
