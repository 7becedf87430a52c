// CTaskPaneBar: the pane that offers, by name, the commands that fit what somebody is working on.
//
// Its groups stand in menus/1999.json, each with the contexts in which it is shown.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Manage/TaskContext.h"

class CModeFrameWnd;

class CTaskPaneBar : public CMirellDockingControlBar {
    Q_OBJECT

public:
    static constexpr int Id = 1999;
    explicit CTaskPaneBar(CModeFrameWnd& frame);

    void SetContext(TaskContext context);

private:
    void OnFirstShow() override;

    struct Group {
        QWidget* window;
        QList<int> contexts;
    };
    CModeFrameWnd& m_frame;
    std::vector<Group> m_groups;
    TaskContext m_context = TaskContext::None;
};
