#include "Products/Mirell/SubModes/CSubModes.h"

#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/CMirellToolbarCustomize.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/SubModes/Commands.h"

#include <QMenuBar>
#include <QStackedLayout>

namespace {

struct Outfit {
    AppMode mode;
    int menu;
    ViewerLayout layout;
};
constexpr Outfit s_outfits[] = {{AppMode::View, 405, ViewerLayout::View}, {AppMode::Edit, 21957, ViewerLayout::Edit},
    {AppMode::Develop, 21958, ViewerLayout::Develop}};

const Outfit& OutfitOf(AppMode mode)
{
    return *std::ranges::find(s_outfits, mode, &Outfit::mode);
}

const ViewerFeatureInfo* FindSubMode(AppMode mode)
{
    for (const ViewerFeatureInfo& feature : GetViewerFeatures())
        if (feature.isSubMode && feature.subModes.front() == mode)
            return &feature;
    return nullptr;
}

} // namespace

CSubModes::CSubModes(IViewerHost& host)
    : m_host(host)
    , m_stack(new QWidget(host.GetFrameWnd()))
    , m_canvases(new QStackedLayout(m_stack))
    , m_layouts(*host.GetFrameWnd())
{
    m_stack->installEventFilter(this);
    connect(&host.Listing(), &CViewerListing::LoadWanted, this, &CSubModes::Load);
}

CSubModes::~CSubModes()
{
    m_host.Listing().SetSubMode(nullptr);
    m_active.clear();
    while (!m_features.empty()) { // those first that have asked for others
        const auto last = std::move(m_features.back());
        m_features.pop_back();
    }
}

CViewerFeature* CSubModes::FindFeature(std::type_index type) const
{
    for (const auto& [kind, feature] : m_features)
        if (kind == type)
            return feature.get();
    return nullptr;
}

CViewerFeature& CSubModes::GetFeature(std::type_index type)
{
    if (CViewerFeature* made = FindFeature(type))
        return *made;
    const auto info = std::ranges::find(GetViewerFeatures(), type, &ViewerFeatureInfo::type);
    if (info == GetViewerFeatures().end())
        qFatal("nobody has called AddViewerFeature for %s", type.name());
    auto feature = info->make(m_host); // may make others
    return *m_features.emplace_back(type, std::move(feature)).second;
}

IViewerSubMode* CSubModes::GetSubMode(AppMode mode)
{
    const ViewerFeatureInfo* info = FindSubMode(mode);
    return info ? dynamic_cast<IViewerSubMode*>(&GetFeature(info->type)) : nullptr;
}

bool CSubModes::Offers(AppMode mode, const DirEntryRefCountPtr& entry) const
{
    const ViewerFeatureInfo* info = FindSubMode(mode);
    const auto* made = info ? dynamic_cast<IViewerSubMode*>(FindFeature(info->type)) : nullptr;
    return made ? made->CanOpen(entry) : info && entry && entry->IsImage();
}

bool CSubModes::CanOpen(AppMode mode, const DirEntryRefCountPtr& entry)
{
    const IViewerSubMode* subMode = GetSubMode(mode);
    return subMode && subMode->CanOpen(entry);
}

void CSubModes::SwitchTo(AppMode mode, const std::function<void()>& change)
{
    if (mode == m_mode)
        return change ? change() : void();
    {
        const QScopedValueRollback switching(m_isSwitching, true);
        const orv::CDIBPtr shown = m_pCurrent && !change ? m_pCurrent->GetPixels() : orv::CDIBPtr();
        if (m_pCurrent)
            m_pCurrent->Leave();
        if (change)
            change();
        Enter(mode, shown);
    }
    Load();
}

void CSubModes::Enter(AppMode mode, const orv::CDIBPtr& shown)
{
    std::vector<CViewerFeature*> features;
    for (const ViewerFeatureInfo& feature : GetViewerFeatures())
        if (std::ranges::count(feature.subModes, mode))
            features.push_back(&GetFeature(feature.type));
    const std::vector<CViewerFeature*> before = std::exchange(m_active, features);
    for (CViewerFeature* feature : before)
        if (!std::ranges::count(features, feature))
            feature->OnActive(false);

    const AppMode from = std::exchange(m_mode, mode);
    m_pCurrent = GetSubMode(mode);
    m_host.Listing().SetSubMode(m_pCurrent);
    QWidget* const canvas = m_pCurrent->Canvas();
    if (m_canvases->indexOf(canvas) < 0)
        m_canvases->addWidget(canvas);
    m_canvases->setCurrentWidget(canvas);
    m_stack->setFocusProxy(canvas);
    for (QWidget* overlay : m_overlays)
        if (overlay)
            overlay->raise();
    ShowMenusAndKeys();
    UseLayout(OutfitOf(mode).layout);

    for (CViewerFeature* feature : features)
        if (!std::ranges::count(before, feature))
            feature->OnActive(true);
    m_pCurrent->Enter(from, shown);
    canvas->setFocus();
}

void CSubModes::Load()
{
    if (m_isSwitching)
        return;
    const DirEntryRefCountPtr entry = m_host.Listing().GetCurrent();
    if (m_pCurrent->CanOpen(entry))
        m_pCurrent->Load(entry);
    else
        SwitchTo(AppMode::View, [] {}); // what was shown is of another picture
}

void CSubModes::ShowMenusAndKeys()
{
    CModeFrameWnd& frame = *m_host.GetFrameWnd();
    const Outfit& outfit = OutfitOf(m_mode);
    QMenuBar* const bar = frame.GetMenuCaptionBar()->Menu();
    for (const QAction* title : bar->actions())
        title->menu()->deleteLater(); // the switch may have come from it
    bar->clear();
    frame.Actions().UpdateUI(); // a menu is left out when nobody takes its commands
    frame.Actions().FillMenuBar(bar, outfit.menu);
    frame.Actions().Get(Cmd::DeletePicture)->setAutoRepeat(false); // a held key would delete the next ones, too
    CMirellToolbarCustomize::RestoreKeys(GetLayoutKey(outfit.layout), frame.Actions(), outfit.menu);
    frame.Actions().ScheduleUpdate();
}

void CSubModes::UseLayout(ViewerLayout layout)
{
    m_layouts.Use(layout);
    TellLayout();
}

void CSubModes::TellLayout()
{
    Q_EMIT LayoutChanged();
    for (CViewerFeature* feature : m_active)
        feature->OnLayoutChanged();
    m_host.GetFrameWnd()->Actions().ScheduleUpdate();
}

void CSubModes::TellOptions(uint64_t changes)
{
    for (size_t i = 0; i < m_features.size(); ++i)
        m_features[i].second->OnOptionsUpdated(changes);
}

void CSubModes::AddOverlay(QWidget* overlay, ViewerLayouts layouts)
{
    overlay->setParent(m_stack);
    overlay->setGeometry(m_stack->rect());
    m_overlays.emplace_back(overlay);
    m_layouts.AddWidget(overlay, layouts);
}

bool CSubModes::eventFilter(QObject* /*object*/, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        for (QWidget* overlay : m_overlays)
            if (overlay)
                overlay->setGeometry(m_stack->rect());
    return false;
}

void CSubModes::RestoreButtons(CMirellToolBar& bar) const
{
    bar.RestoreButtons(m_host.GetSectionKey(), bar.objectName());
}

void CSubModes::Customize(CMirellToolBar& bar)
{
    CModeFrameWnd& frame = *m_host.GetFrameWnd();
    const Outfit& outfit = OutfitOf(m_mode);
    CMirellToolbarCustomize dialog(&frame, frame.Actions(), bar, outfit.menu);
    for (CViewerFeature* feature : m_active)
        feature->OfferKeys(dialog.GetKeyboardPage());
    if (dialog.exec() != QDialog::Accepted)
        return;
    bar.KeepButtons(m_host.GetSectionKey(), bar.objectName());
    CMirellToolbarCustomize::KeepKeys(GetLayoutKey(outfit.layout), frame.Actions(), outfit.menu);
}

bool CSubModes::OnCmdMsg(int id, CmdUI* ui)
{
    // The one that takes it may switch the sub-mode; the walk ends there.
    return std::ranges::any_of(m_active, [&](CViewerFeature* feature) { return feature->OnCmdMsg(id, ui); });
}
