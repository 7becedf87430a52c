// CTaskPaneBar: the pane that offers, by name, the commands that fit what somebody is working on.
//
// Its groups are the menu list "TaskPane", each with the contexts in which it is shown. The pane that has the keyboard
// names the context.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

class CModeFrameWnd;

class CTaskPaneBar : public CMirellDockingControlBar {
    Q_OBJECT

public:
    explicit CTaskPaneBar(CModeFrameWnd& frame);

    void SetContext(const QString& context);

private:
    void OnFirstShow() override;

    struct Group {
        QWidget* window;
        QStringList contexts;
    };
    CModeFrameWnd& m_frame;
    std::vector<Group> m_groups;
    QString m_context;
};
