// CUndoHistoryControlBar: the pane with the steps of the picture, the newest on top. Activating one goes there.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

#include <QIcon>

class CModeFrameWnd;
class QTreeWidget;

namespace orv {
class CEditMgr;
}

class CUndoHistoryControlBar final : public CMirellDockingControlBar {
public:
    CUndoHistoryControlBar(orv::CEditMgr& session, CModeFrameWnd& frame); // the session may go first

    void NoteSteps();                         // also when another picture is there
    void SetThumbnail(const QImage& picture); // of the state that the picture is in

private:
    struct Step {
        uint64_t stateId = 0; // that it leads to
        QString text;         // with the name that its layer had then
        QIcon thumbnail = {};
    };

    void OnFirstShow() override;
    void ShowSteps();

    orv::CEditMgr& m_session;
    CModeFrameWnd& m_frame;
    std::vector<Step> m_steps; // in the order of time
    QStringList m_layers;      // their names, for the step that removes one
    QIcon m_firstThumbnail;
    bool m_showsThumbnails;
    QTreeWidget* m_list = nullptr;
};
