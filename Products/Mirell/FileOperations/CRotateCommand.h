// CRotateCommand: turns the files of pictures while the window goes on.
//
// What is asked for waits its turn: two quick presses of the key must not rewrite one file at the same time. The status
// bar shows the progress and cancels; what couldn't be turned is told at the end.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/FileOperations/CImageProcessingErrorLog.h"

#include <QObject>

#include <deque>

class CMirellStatusBarAnimation;
class IBrowser;

class CRotateCommand : public QObject {
    Q_OBJECT

public:
    // Clockwise. 0 stores the pixels as the camera's mark says they are meant. What isn't a still picture is passed
    // over.
    static void Rotate(IBrowser& browser, const CDirRefTable& entries, int degrees);
    // That, after a question which the setting may have switched off.
    static void StoreUpright(
        IBrowser& browser, const CDirRefTable& entries, orv::Option<bool> orv::CGenericOptions::*asks);

    ~CRotateCommand() override;

private:
    struct Turn {
        DirEntryRefCountPtr picture;
        int degrees;
    };
    explicit CRotateCommand(IBrowser& browser);
    void TurnNext();
    void OnTurned(const DirEntryRefCountPtr& picture, const std::optional<CImageProcessingErrorLog::Entry>& fault);

    IBrowser& m_browser;
    std::deque<Turn> m_waiting;
    bool m_isTurning = false;
    int m_done = 0;
    CImageProcessingErrorLog m_log;
    CMirellStatusBarAnimation* m_progress; // the status bar's
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
