#include "Products/Mirell/Media/CMediaModeListController.h"

#include "Common/Settings/COptions.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Media/CMediaModeListCtrl.h"
#include "Products/Mirell/Media/MediaTips.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QMenu>

using orv::CMediaModeOptions;

namespace {

constexpr size_t s_thumbnailBytes = 48 << 20; // four full-HD windows
constexpr int s_widestPicture = 4;            // times its height: of a wider one the thumbnail is less sharp
constexpr int s_usualHeight = 120;

} // namespace

CMediaModeListController::CMediaModeListController(IBrowser& browser, const CMediaModeViewFilter& filter)
    : CFileListControllerBase(browser, {}, s_thumbnailBytes)
    , m_filter(filter)
{
}

CAdvancedFileListCtrl* CMediaModeListController::MakeListCtrl(QWidget* parent)
{
    return new CMediaModeListCtrl(*this, parent);
}

CMediaModeListCtrl* CMediaModeListController::GetList() const
{
    return static_cast<CMediaModeListCtrl*>(GetListCtrl());
}

void CMediaModeListController::Show(const MediaListing& listing, Keep keep)
{
    m_shapes = listing.shapes;
    SetListing(listing.groups, keep);
    if (const CDirRefTable wanted = std::exchange(m_selectWhenListed, {}); !wanted.IsEmpty())
        SelectEntries(wanted);
}

float CMediaModeListController::GetShape(int row) const
{
    const ListLayout& layout = GetListCtrl()->Layout();
    const int index = layout.IsGrouped() ? row - layout.Locate(row).group - 1 : row;
    return index >= 0 && index < std::ssize(m_shapes) ? m_shapes[static_cast<size_t>(index)] : 0;
}

int CMediaModeListController::GetThumbnailWidth() const
{
    return std::clamp<int>(
        GetBrowser().GetOptions()->Get<CMediaModeOptions>()->thumbHeight, SmallestThumbnail, LargestHeight);
}

void CMediaModeListController::StoreThumbnailWidth(int width)
{
    if (!ShowsOnePicture())
        m_heightBefore = GetThumbnailWidth();
    GetBrowser().GetOptions()->Get<CMediaModeOptions>()->thumbHeight = width;
}

void CMediaModeListController::ShowOnePicture(bool one)
{
    if (one == ShowsOnePicture())
        return;
    StoreThumbnailWidth(one ? LargestHeight : m_heightBefore > 0 ? m_heightBefore : s_usualHeight);
    GetListCtrl()->ApplyViewMode();
    Q_EMIT ViewChanged();
}

QSize CMediaModeListController::GetThumbnailBox() const
{
    const int height = GetThumbnailWidth() * 5 / 4; // a full row widens its pictures
    const QSize box = ShowsOnePicture() ? GetListCtrl()->viewport()->size() : QSize(s_widestPicture * height, height);
    return (QSizeF(box) * GetListCtrl()->devicePixelRatioF()).toSize();
}

// Names and marks are for the other modes.
ThumbnailFacts CMediaModeListController::GetThumbnailFacts(ListLayout::Position item) const
{
    ThumbnailFacts facts = CFileListControllerBase::GetThumbnailFacts(item);
    facts.marks = facts.hints = {};
    facts.label = {};
    facts.rating = 0;
    return facts;
}

bool CMediaModeListController::IsLoading() const
{
    return m_filter.IsBusy() || CFileListControllerBase::IsLoading();
}

TipChoice CMediaModeListController::GetTipChoice() const
{
    return ShowsOnePicture() ? TipChoice()
                             : GetMediaTipChoice(*GetBrowser().GetOptions()->Get<CMediaModeOptions>().Lock());
}

void CMediaModeListController::SelectWhenListed(const CDirRefTable& entries, Then /*then*/)
{
    m_selectWhenListed = {};
    if (m_filter.IsBusy())
        m_selectWhenListed = entries;
    else
        SelectEntries(entries);
}

void CMediaModeListController::FocusList()
{
    GetListCtrl()->setFocus();
}

void CMediaModeListController::ActivateSelection()
{
    GetList()->ToggleOnePicture();
}

void CMediaModeListController::OnContextMenu(QPoint globalPosition, MenuPlace place)
{
    if (place != MenuPlace::Items || GetSelectedCount() == 0)
        return;
    CModeFrameWnd* const frame = GetBrowser().GetFrameWnd();
    QMenu* const menu = frame->Actions().MakeMenu(QStringLiteral("Media.OnPictures"), frame);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}
