#include "Common/ZozuDez/Filters/CTabFilterSheet.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/FilterPageInfo.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"
#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"
#include "Common/ZozuDez/Session/IEditTool.h"
#include "Common/ZozuDez/Session/IFilterCB.h"

#include <QSignalBlocker>
#include <QTabBar>
#include <QVBoxLayout>

namespace orv {

CTabFilterSheet::CTabFilterSheet(IFilterCB& host)
    : m_host(host)
    , m_pTabs(new QTabBar)
{
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_pTabs);
    m_pTabs->setAutoHide(true);
    m_pTabs->setElideMode(Qt::ElideRight);
    m_pTabs->setUsesScrollButtons(false);
    m_pTabs->setAccessibleName(Str(143205, "Pages of the filter"));
    connect(m_pTabs, &QTabBar::currentChanged, this, &CTabFilterSheet::ShowPage);
}

QWidget* CTabFilterSheet::GetTabs() const
{
    return m_pTabs;
}

void CTabFilterSheet::AddPage(CTabFilterPage* page)
{
    m_pages.push_back(page);
    layout()->addWidget(page);
    page->hide();
    const FilterPageInfo& info = page->GetPageInfo();
    const QSignalBlocker quiet(m_pTabs);
    m_pTabs->addTab(info.tab.isEmpty() ? info.title : info.tab);
}

void CTabFilterSheet::ShowPage(int index)
{
    index = std::clamp(index, 0, GetPageCount() - 1);
    if (index == m_current)
        return;
    if (m_current >= 0) {
        GetCurrentPage().OnPageHidden();
        GetCurrentPage().hide();
        SelectTool(NoTool);
    }
    m_current = index;
    m_pTabs->setCurrentIndex(index);
    GetCurrentPage().show();
    GetCurrentPage().OnPageShown();
    Q_EMIT PageShown();
    UpdatePreview();
}

void CTabFilterSheet::ShowClipping(bool show)
{
    m_showsClipping = show;
    UpdatePreview();
}

void CTabFilterSheet::SuspendTools(bool suspend)
{
    SelectTool(NoTool);
    m_areToolsSuspended = suspend;
    if (!suspend)
        GetCurrentPage().OnPageShown();
}

void CTabFilterSheet::Close()
{
    m_isClosed = true;
    GetCurrentPage().OnPageHidden();
}

QString CTabFilterSheet::GetFilterName() const
{
    return GetCurrentPage().GetPageInfo().title;
}

FilterTraits CTabFilterSheet::GetTraits() const
{
    FilterTraits traits = GetCurrentPage().GetTraits();
    traits.filtersArchive = traits.filtersArchive && !GetNewLayer();
    return traits;
}

FilterRun CTabFilterSheet::GetRun() const
{
    return GetCurrentPage().GetRun(m_showsClipping && GetCurrentPage().GetPageInfo().hasWarning);
}

bool CTabFilterSheet::HasChanges() const
{
    return GetCurrentPage().HasEffect();
}

std::optional<FrequencySplit> CTabFilterSheet::GetFrequencySplit() const
{
    return GetCurrentPage().GetFrequencySplit();
}

std::optional<NewLayerResult> CTabFilterSheet::GetNewLayer() const
{
    return GetCurrentPage().GetNewLayer();
}

void CTabFilterSheet::OnPictureChanged()
{
    for (CTabFilterPage* page : m_pages)
        page->OnSourceChanged();
}

QString CTabFilterSheet::GetSettingsText() const
{
    return GetCurrentPage().SaveSettings();
}

bool CTabFilterSheet::LoadSettings(const QString& text)
{
    if (!text.isEmpty())
        return GetCurrentPage().LoadSettings(text);
    GetCurrentPage().ResetToDefaults();
    return true;
}

void CTabFilterSheet::UpdatePreview()
{
    if (m_isClosed)
        return;
    m_host.FilterPreview().UpdatePreview();
    Q_EMIT ValuesChanged();
}

IEditTool* CTabFilterSheet::SelectTool(ViewToolKind kind)
{
    IFilterTools* tools = m_isClosed || m_areToolsSuspended ? nullptr : m_host.FilterTools();
    return tools ? tools->CreateTool(ToolFamily::View, kind) : nullptr;
}

} // namespace orv
