// CRotateCommand: turns the files of pictures while the window goes on.
//
// What is asked for waits its turn: two quick presses of the key must not rewrite one file at the same time. The status
// bar shows the progress and cancels; what couldn't be turned is told at the end. When the window closes, the rest is
// turned without it. When the program ends before, its next start goes on.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/FileOperations/CImageProcessingErrorLog.h"
#include "Products/Mirell/FileOperations/CTurnNote.h"
#include "Products/Mirell/FileOperations/TurnPicture.h"

#include <QObject>
#include <QPointer>

#include <future>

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
    explicit CRotateCommand(IBrowser& browser);
    void Add(const CDirRefTable& entries, int degrees);
    void Cancel();
    void EndNote();
    void TurnNext();
    void TurnRest();
    void OnTurned(const WaitingTurn& turn, const std::optional<CImageProcessingErrorLog::Entry>& fault);

    IBrowser& m_browser;
    std::deque<WaitingTurn> m_waiting; // each picture once
    std::shared_ptr<CTurnNote> m_note; // once there are several
    bool m_isNoted = false;            // all that wait
    bool m_isTurning = false;
    std::shared_future<TurnOutcome> m_turned; // of the picture in work
    int m_done = 0;
    CImageProcessingErrorLog m_log;
    CMirellStatusBarAnimation* m_progress; // the status bar's
    std::stop_source m_cancel;             // only by the person: when the window closes, the picture is still turned
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
