// CViewerLayouts: which panes and bars the View window shows in each of its layouts, and where.
//
// A layout is stored when it is left. What a stored one doesn't know yet gets its usual place; what belongs to others
// is hidden.
#pragma once

#include "Common/Utils/RegKey.h"
#include "Products/Mirell/SubModes/ViewerLayout.h"

#include <QPointer>

#include <vector>

class CMirellDockingControlBar;
class CModeFrameWnd;
class QToolBar;

// Where the window keeps what belongs to one layout, or to the sub-mode of that name.
[[nodiscard]] orv::RegKey GetLayoutKey(ViewerLayout layout);

class CViewerLayouts {
public:
    explicit CViewerLayouts(CModeFrameWnd& frame)
        : m_frame(frame)
    {
    }

    void AddPane(CMirellDockingControlBar* pane, const ViewerPanePlace& place);
    void AddBar(QToolBar* bar, ViewerLayouts layouts, Qt::ToolBarArea side);
    void AddWidget(QWidget* widget, ViewerLayouts layouts); // that is only shown and hidden

    void Use(ViewerLayout layout);
    [[nodiscard]] bool IsIn(ViewerLayouts layouts) const { return bool(m_layout & layouts); }
    [[nodiscard]] bool IsForeignPane(int controlId) const;
    void PutAside(bool aside); // all panes and bars, for the full screen; what is done with them there isn't kept
    void Keep();
    void Reset(); // the one in use

private:
    struct Pane {
        CMirellDockingControlBar* pane;
        ViewerPanePlace place;
    };
    struct Bar {
        QToolBar* bar;
        ViewerLayouts layouts;
        Qt::ToolBarArea side;
    };
    void Load();
    void Place(const Pane& pane);
    void HideOthers();

    CModeFrameWnd& m_frame;
    std::vector<Pane> m_panes; // one for each place
    std::vector<Bar> m_bars;
    std::vector<std::pair<QPointer<QWidget>, ViewerLayouts>> m_widgets;
    ViewerLayouts m_layout; // one, or none yet
    bool m_isAside = false;
    QByteArray m_kept; // while it is aside: another window may store its own meanwhile
};
