// CActionsRecordingBar: the pane with the steps that a recording has so far.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

class CModeFrameWnd;
class QLabel;
class QListWidget;
class QPushButton;

namespace orv {
class CActionRecorder;
}

class CActionsRecordingBar final : public CMirellDockingControlBar {
    Q_OBJECT

public:
    CActionsRecordingBar(orv::CActionRecorder& recorder, CModeFrameWnd& frame);
    void ShowSteps();
    void DropContent(); // before the recorder goes

Q_SIGNALS:
    void StopClicked();

private:
    void OnFirstShow() override;

    orv::CActionRecorder& m_recorder;
    QListWidget* m_steps = nullptr;
    QPushButton* m_stop = nullptr;
};
