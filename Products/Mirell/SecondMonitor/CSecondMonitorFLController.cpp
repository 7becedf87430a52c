#include "Products/Mirell/SecondMonitor/CSecondMonitorFLController.h"

#include "Common/Catalog/Model/CGroupTable.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QScopedValueRollback>

namespace {

constexpr size_t ThumbnailBytes = 64 << 20;
constexpr int FollowDelayMs = 100; // a folder comes in many pieces

bool AreSame(const CDirRefTable& one, const CDirRefTable& other)
{
    return std::equal(one.begin(), one.end(), other.begin(), other.end());
}

} // namespace

CSecondMonitorFLController::CSecondMonitorFLController(IBrowser& browser, QWidget* parent)
    : CFileListControllerBase(browser, {}, ThumbnailBytes)
    , m_followed(*browser.GetFileListController())
{
    CreateListCtrl(parent);
    GetListCtrl()->ApplyViewMode();
    connect(&m_followed, &IFileList::Listed, this, &CSecondMonitorFLController::Follow);
    connect(&m_followed, &IFileList::SelectionChanged, this, &CSecondMonitorFLController::ShowSelection);
    connect(&m_followed, &IFileList::FocusedEntryChanged, this, &CSecondMonitorFLController::ShowSelection);
    connect(&m_followed, &IFileList::PicturesChanged, this,
        [this](const CDirRefTable& entries) { RedrawEntries(entries, Picture::Changed); });
    ShowListing();
}

void CSecondMonitorFLController::Follow()
{
    if (!m_delay.isActive())
        m_delay.start(FollowDelayMs, this);
}

void CSecondMonitorFLController::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_delay.timerId())
        return CFileListControllerBase::timerEvent(event);
    m_delay.stop();
    ShowListing();
}

// The groups are copied: the other list's owner goes on changing its own.
void CSecondMonitorFLController::ShowListing()
{
    const QScopedValueRollback following(m_isFollowing, true);
    SetListing(std::make_shared<CGroupTable>(*m_followed.GetGroups()), Keep::Selection);
    ShowSelection();
}

void CSecondMonitorFLController::ShowSelection()
{
    if (m_delay.isActive() || AreSame(m_followed.GetSelection(), GetSelection()))
        return;
    const QScopedValueRollback following(m_isFollowing, true);
    SelectEntries(CDirRefTable(m_followed.GetSelection()));
}

void CSecondMonitorFLController::OnSelectionChanged()
{
    if (!m_isFollowing && GetSelectedCount() > 0)
        GetBrowser().SelectEntries(CDirRefTable(GetSelection()));
}

void CSecondMonitorFLController::ActivateSelection()
{
    const CDirRefTable all = GetEntries();
    if (const int index = all.Find(GetFocusedItem()); index >= 0)
        GetBrowser().OpenSelectionInViewer(all, index);
}

// A click on a mark gives nothing here, so nothing is hinted at.
ThumbnailFacts CSecondMonitorFLController::GetThumbnailFacts(ListLayout::Position item) const
{
    ThumbnailFacts facts = CFileListControllerBase::GetThumbnailFacts(item);
    facts.hints = {};
    return facts;
}
