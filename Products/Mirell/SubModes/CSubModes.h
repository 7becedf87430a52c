// CSubModes: the sub-modes and features of one View window, and the one switch from each to every other.
//
// With a sub-mode come its canvas, its menus, its keys and its layout. The switch is for those who have passed the
// listing's gate.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/SubModes/CViewerLayouts.h"

class CMirellToolBar;
class QStackedLayout;

class CSubModes : public QObject {
    Q_OBJECT
public:
    explicit CSubModes(IViewerHost& host);
    ~CSubModes() override;

    [[nodiscard]] QWidget* GetStack() const
    {
        return m_stack;
    } // of canvases; has the keyboard for the one that is seen
    [[nodiscard]] AppMode GetMode() const { return m_mode; }
    [[nodiscard]] IViewerSubMode& Current() const { return *m_pCurrent; }
    [[nodiscard]] CViewerFeature& GetFeature(std::type_index type);
    [[nodiscard]] CViewerLayouts& Layouts() { return m_layouts; }

    // Without making the sub-mode for it; one that isn't there yet is trusted with any picture.
    [[nodiscard]] bool Offers(AppMode mode, const DirEntryRefCountPtr& entry) const;
    [[nodiscard]] bool CanOpen(AppMode mode, const DirEntryRefCountPtr& entry);
    // `change` may give the listing another current entry, which only the new sub-mode then loads.
    void SwitchTo(AppMode mode, const std::function<void()>& change = {});

    void UseLayout(ViewerLayout layout);
    void AddOverlay(QWidget* overlay, ViewerLayouts layouts);
    void Customize(CMirellToolBar& bar);
    void RestoreButtons(CMirellToolBar& bar) const;

    bool OnCmdMsg(int id, CmdUI* ui);
    void TellLayout();
    void TellOptions(uint64_t changes);

Q_SIGNALS:
    void LayoutChanged();

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    [[nodiscard]] CViewerFeature* FindFeature(std::type_index type) const;
    [[nodiscard]] IViewerSubMode* GetSubMode(AppMode mode); // makes it; null when the program has none
    void Enter(AppMode mode, const orv::CDIBPtr& shown);
    void ShowMenusAndKeys();
    void Load();

    IViewerHost& m_host;
    QWidget* m_stack;
    QStackedLayout* m_canvases;
    std::vector<QPointer<QWidget>> m_overlays;
    CViewerLayouts m_layouts;
    std::vector<std::pair<std::type_index, std::unique_ptr<CViewerFeature>>> m_features; // as they were made
    std::vector<CViewerFeature*> m_active;                                               // as commands reach them
    AppMode m_mode = AppMode::None;
    IViewerSubMode* m_pCurrent = nullptr;
    bool m_isSwitching = false;
};
