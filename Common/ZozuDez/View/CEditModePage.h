// CEditModePage: all that Edit shows of a session, but its layers: canvas, tool strip, option bar and panel.
//
// The window puts the four where they belong, and owns them from then on; those it doesn't take go with the page.
// They follow the session by themselves. The session outlives the page.
#pragma once

#include "Common/ZozuDez/View/EditTools.h"

#include <QObject>
#include <QPointer>

#include <map>

class QAction;
class QToolBar;
class QWidget;

namespace orv {

class CEditPanel;
class COptionsRow;
class CViewTabManager;
struct FilterMenuItem;

class CEditModePage final : public QObject {
    Q_OBJECT

public:
    // GetToolTable() and GetFilterMenu(): only these are offered.
    CEditModePage(CEditMgr& session, std::span<const ToolEntry> tools, std::span<const FilterMenuItem> filters);
    ~CEditModePage() override;

    [[nodiscard]] CViewTabManager* Canvas() const;
    [[nodiscard]] QToolBar* ToolStrip() const; // for the left edge
    [[nodiscard]] QToolBar* OptionBar() const; // undo, redo, the tool's options; grid, rulers, fit, full screen
    [[nodiscard]] CEditPanel* Panel() const;   // for a pane

    // What the old tool has pending is recorded; the view gets the keyboard. False when it can't be chosen now.
    bool SelectTool(EditToolId id);
    [[nodiscard]] EditToolId GetCurrentTool() const;
    [[nodiscard]] bool IsToolEnabled(EditToolId id) const;

    // In the place of the tool's own, until the next tool comes. The bar owns it; null: none.
    void ShowOptions(QWidget* options);

Q_SIGNALS:
    void ToolSelected(orv::EditToolId id);

private:
    void MakeToolStrip();
    void MakeOptionBar();
    void OnToolChanged();
    void UpdateActions();

    CEditMgr& m_session;
    const std::span<const ToolEntry> m_tools;
    QPointer<CViewTabManager> m_pCanvas;
    QPointer<QToolBar> m_pToolStrip, m_pOptionBar;
    QPointer<CEditPanel> m_pPanel;
    QPointer<COptionsRow> m_pOptions;
    QPointer<QObject> m_pOptionsTool; // whose options are shown
    std::map<EditToolId, QAction*> m_toolActions;
    QAction *m_pUndo = nullptr, *m_pRedo = nullptr;
};

} // namespace orv
