// CCatalogScan: the catalog reads whole folders while people go on with something else.
//
// It belongs to a window, and goes by itself when everything is done; a wizard may watch it meanwhile, and then the
// status bar does.
#pragma once

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Threads/MessageTarget.h"

#include <QBasicTimer>

class CMirellStatusBarAnimation;
class CModeFrameWnd;

class CCatalogScan
    : public QObject
    , private orv::MessageTarget {
    Q_OBJECT

public:
    CCatalogScan(
        CModeFrameWnd& frame, CDataManager& data, const std::vector<CBrowseParam>& folders, const CScanParam& how);
    ~CCatalogScan() override;

    void Cancel(); // it is gone then
    void ShowInStatusBar();
    void SetNoted() { m_isNoted = true; }           // the next start goes on with it
    void MakePreviews() { m_makesPreviews = true; } // afterwards, of camera files that were developed elsewhere

    struct State {
        DirEntryRefCountPtr latest{}; // of those that were read
        int done = 0, total = 0;      // files; 0: they are still being counted
        bool isComplete = false;
        QString fault{}; // a sentence: something couldn't be read or stored
    };
    [[nodiscard]] const State& GetState() const { return m_state; }

Q_SIGNALS:
    void Advanced(); // or complete

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    CModeFrameWnd& m_frame;
    State m_state;
    QPointer<CMirellStatusBarAnimation> m_progress;
    bool m_makesPreviews = false, m_isNoted = false;
    QBasicTimer m_rest; // after the end: better thumbnails may still be in work
    orv::UiPort m_port{this};
    CBrowseAndScanManager m_manager;
    std::shared_ptr<CFolderEnumJob> m_job;
};
