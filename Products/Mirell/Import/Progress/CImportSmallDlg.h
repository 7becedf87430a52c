// CImportSmallDlg: the window of a running import: how far it is, and at the end what came of it.
//
// It folds into the status bar, where the background tasks are; a click there brings it back. A folded one doesn't come
// up at the end: the Manage window says what came of the import.
#pragma once

#include "Common/Catalog/Browse/CImageCache.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/Threads/MessageTarget.h"
#include "Products/Mirell/Import/Run/CImportSession.h"

#include <QBasicTimer>
#include <QElapsedTimer>

class IManageHost;
class QLabel;
class QProgressBar;

class CImportSmallDlg
    : public CMirellDialog
    , public ILongWork
    , private orv::MessageTarget {
    Q_OBJECT

public:
    // Begins the import. The window deletes itself.
    static void Start(IManageHost& host, std::shared_ptr<CImportSession> session);
    ~CImportSmallDlg() override;

    void reject() override; // asks whether to stop; of a finished import: closes
    [[nodiscard]] QString GetWorkInHand() const override;

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    CImportSmallDlg(IManageHost& host, std::shared_ptr<CImportSession> session);
    void PutIntoCorner();
    void Pause(bool isPaused);
    void BringBack();
    void ShowProgress();
    void ShowPicture(const DirEntryRefCountPtr& entry); // as soon as it is there
    void ShowOutcome();
    void Announce(int count);          // in the Manage window
    void TellProblems(QWidget* owner); // once
    void ShowPictures();

    IManageHost& m_host;
    const std::shared_ptr<CImportSession> m_session;
    QLabel *m_picture, *m_title, *m_detail;
    QProgressBar* m_bar;
    QToolButton* m_pause;
    QPushButton *m_fold, *m_stop;
    QBasicTimer m_look;
    QElapsedTimer m_time; // since the beginning or the last pause
    uint64_t m_bytesBefore = 0;
    bool m_isPaused = false, m_isOver = false;
    CImageProcessingErrorLog m_problems;
    DirEntryRefCountPtr m_shown;
    orv::UiPort m_port{this};
    CImageCache m_thumbnails{{*this, m_port}};
};
