#include "Products/Mirell/Edit/CEditDisplay.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/Settings/CEditModeOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/Filtering/CFilterPreview.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditModePage.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Common/ZozuDez/View/Panel/CEditPanel.h"
#include "Common/ZozuDez/View/Panel/CMenuFilter.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/CEditMode.h"
#include "Products/Mirell/Edit/CEditSaving.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/PictureView/CHistogramBar.h"

using namespace orv;
using namespace Qt::StringLiterals;

CEditDisplay::CEditDisplay(IViewerHost& host)
    : CCanvasFeature(host, *host.Get<CEditMode>().Page().Canvas())
    , m_edit(host.Get<CEditHost>())
{
    OnToggle(
        Cmd::SelectionOutline, [this] { return m_showsOutline; },
        [this](bool on) { m_view.ShowSelection(m_showsOutline = on); });
    OnHeld(Cmd::NoFilterWhileHeld, [&session = m_edit.Session()](bool isHeld) {
        if (session.Filters().IsOpen())
            session.Preview().ShowOriginal(isHeld);
    });
    AddHistogram();

    connect(&m_edit, &CEditHost::DocumentReplaced, this, [this] {
        m_view.SetColorProfile(m_edit.Source().profile);
        if (!m_edit.HasDocument())
            ResetZoom();
        ShowStatus();
    });
    connect(&m_edit.Session().History(), &CEditHistory::Changed, this, &CEditDisplay::ShowStatus);
    connect(m_edit.Session().Document().get(), &CEMMultiLayerManager::Changed, this, &CEditDisplay::ShowStatus);
    connect(&host.Get<CEditMode>(), &CEditMode::StatusWanted, this, &CEditDisplay::ShowStatus);
}

void CEditDisplay::AddHistogram()
{
    auto* const pane = new CHistogramBar(*m_host.GetOptions(), &Frame(), Cmd::EditHistogramPane);
    m_host.AddPane(pane, {{.layouts = ViewerLayout::Edit | ViewerLayout::Filter, .size = 300}});
    const auto count = [this, pane] { pane->ShowPicture(m_view.GetOverviewPixels()); };
    connect(pane, &CHistogramBar::Shown, this, count);
    connect(&m_view, &CLayerView::OverviewChanged, this, count);
}

void CEditDisplay::OnOptionsUpdated(uint64_t changes)
{
    CCanvasFeature::OnOptionsUpdated(changes);
    m_host.Get<CEditMode>().Page().Panel()->Menu().ShowIcons(
        m_host.GetOptions()->Get<CEditModeOptions>()->showEditModeIcons);
}

void CEditDisplay::ShowStatus()
{
    if (!Listing().GetCurrent() || m_host.GetSubMode() != AppMode::Edit)
        return;
    QStringList facts = GetFileFacts();
    if (m_edit.HasDocument()) {
        const CEMMultiLayerManager& document = *m_edit.Session().Document();
        const QSize size = document.GetCanvasSize();
        const int channels = document.IsGrayscaleDocument() ? 1 : 3;
        facts << Str(129006, "%1 × %2, %3 bit")
                     .arg(size.width())
                     .arg(size.height())
                     .arg(channels * (document.HasLayerWith16BitChannels() ? 16 : 8))
              << GetViewFacts(m_host.Get<CEditSaving>().IsChanged());
    }
    ShowFacts(facts);
}
