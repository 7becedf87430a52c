// CHiddenPaneLayout: hides all panes of one side of a frame at once, and brings exactly those back.
#pragma once

#include <QHash>
#include <QList>

class CMirellDockingControlBar;
class CModeFrameWnd;

class CHiddenPaneLayout {
public:
    explicit CHiddenPaneLayout(CModeFrameWnd& frame)
        : m_frame(frame)
    {
    }

    [[nodiscard]] bool IsHidden(Qt::DockWidgetArea side) const { return !m_hidden.value(side).isEmpty(); }
    [[nodiscard]] bool HasPanes(Qt::DockWidgetArea side) const { return IsHidden(side) || !GetShown(side).isEmpty(); }
    void SetHidden(Qt::DockWidgetArea side, bool hidden);
    void Forget(int pane); // it was brought back alone

    // By side the numbers of the panes, for the saved layout.
    using Memory = QHash<Qt::DockWidgetArea, QList<int>>;
    [[nodiscard]] const Memory& GetMemory() const { return m_hidden; }
    void SetMemory(const Memory& memory) { m_hidden = memory; }

private:
    [[nodiscard]] QList<CMirellDockingControlBar*> GetShown(Qt::DockWidgetArea side) const;

    CModeFrameWnd& m_frame;
    Memory m_hidden; // the pane in front comes last
};
