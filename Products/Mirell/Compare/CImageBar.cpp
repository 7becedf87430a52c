#include "Products/Mirell/Compare/CImageBar.h"

#include "Common/PImage/Pixels/PictureDraw.h"
#include "Common/RImage/View/ZoomSteps.h"
#include "Common/Settings/CCompareOptions.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Products/Mirell/Compare/CCImageView.h"
#include "Products/Mirell/Compare/CCompareButtonBar.h"
#include "Products/Mirell/Compare/CCompareMenu.h"

#include <QGridLayout>
#include <QScopedValueRollback>

using orv::CCompareOptions;
using orv::ZoomMode;

namespace {
constexpr size_t s_readAheadLimit = 160 << 20; // bytes; four panes hold as much again at 100 %
}

CImageBar::CImageBar(CommandActions& actions, orv::COptions& options, FindThumbnail findThumbnail, QWidget* parent)
    : QWidget(parent)
    , m_options(options)
    , m_findThumbnail(std::move(findThumbnail))
    , m_grid(new QGridLayout(this))
    , m_readAhead(m_port, s_readAheadLimit)
{
    m_grid->setContentsMargins(0, 0, 0, 0);
    m_grid->setSpacing(1);
    for (int index = 0; index < MostPanes; ++index) {
        auto* const view = new CCImageView(nullptr);
        view->SetColorManager(std::make_shared<orv::CMultiMonitorColorManager>(options.Get<orv::CColorMgtOptions>()));
        view->SetFitRules(true, true); // a smaller version is compared at the same size
        view->SetZoomMode(ZoomMode(options.Get<CCompareOptions>()->compareZoomMode.Get()));
        auto* const buttons = new CCompareButtonBar(
            actions, [this, index] { SetActivePane(index); }, nullptr);
        m_panes[size_t(index)] = new CComparatorViewWnd(view, buttons, this);
        Connect(index);
    }
    ApplyOptions();
}

CImageBar::~CImageBar()
{
    m_port.Close();
    for (CComparatorViewWnd* pane : m_panes) {
        pane->View().disconnect(this);
        pane->disconnect(this);
    }
}

void CImageBar::Connect(int index)
{
    CComparatorViewWnd& pane = Pane(index);
    CCImageView& view = pane.View();
    connect(&pane, &CComparatorViewWnd::Used, this, [this, index] { SetActivePane(index, false); });
    connect(&pane, &CComparatorViewWnd::FileDropped, this, [this, index](const QString& path) {
        for (const DirEntryRefCountPtr& item : m_items)
            if (item->GetPath() == path) {
                ShowItem(index, item);
                SetActivePane(index);
                break;
            }
    });
    connect(&view, &orv::ImageView::PageChanged, this, [this, index] {
        if (Pane(index).View().GetPage().isComplete)
            ReadAhead();
        Q_EMIT StateChanged();
    });
    connect(&view, &orv::ImageView::GeometryChanged, this, &CImageBar::StateChanged);
    connect(&view, &orv::ImageView::Scrolled, this, [this, index](QPoint delta) {
        if (m_isFollowing || !m_options.Get<CCompareOptions>()->comparePanLock)
            return;
        const QScopedValueRollback following(m_isFollowing, true);
        for (int other = 0; other < m_paneCount; ++other)
            if (other != index)
                Pane(other).View().ScrollBy(delta);
    });
    connect(&view, &CCImageView::Stepped, this, [this, index](int direction) {
        if (const DirEntryRefCountPtr item = FindFreeItem(index, direction))
            ShowItem(index, item);
    });
    connect(&view, &CCImageView::ZoomStepped, this, [this, index](int direction, QPointF position) {
        SetActivePane(index);
        StepZoom(direction, position);
    });
    connect(&view, &CCImageView::MenuRequested, this, &CImageBar::MenuRequested);
}

// ---- Pictures

void CImageBar::SetItems(const CDirRefTable& items)
{
    m_items = items;
    for (int index = 0; index < MostPanes; ++index)
        if (GetItem(index) && m_items.Find(GetItem(index)) < 0)
            Pane(index).Show({}, {}, m_readAhead);
    Q_EMIT ItemsShown();
}

void CImageBar::SetPaneCount(int count)
{
    count = std::clamp(count, 1, MostPanes);
    if (m_active >= count) { // the picture that is used stays in sight
        const DirEntryRefCountPtr used = GetActiveItem();
        Pane(m_active).Show({}, {}, m_readAhead);
        if (used)
            Pane(0).Show(used, m_findThumbnail(used), m_readAhead);
        m_active = 0;
    }
    m_paneCount = count;
    const int columns = count == 4 ? 2 : count;
    for (int index = 0; index < MostPanes; ++index) {
        m_grid->removeWidget(m_panes[size_t(index)]);
        m_grid->setColumnStretch(index, index < columns);
        m_grid->setRowStretch(index, index < (count + columns - 1) / columns);
        if (index < count)
            m_grid->addWidget(m_panes[size_t(index)], index / columns, index % columns);
        else
            Pane(index).Show({}, {}, m_readAhead);
        Pane(index).setVisible(index < count);
    }
    for (int index = 0; index < count; ++index)
        if (!GetItem(index)) {
            const int from = std::max(index - 1, 0);
            DirEntryRefCountPtr item = FindFreeItem(from, 1);
            if (!item)
                item = FindFreeItem(from, -1);
            if (item)
                Pane(index).Show(item, m_findThumbnail(item), m_readAhead);
        }
    ApplyOptions();
    Q_EMIT ItemsShown();
    SetActivePane(m_active);
}

DirEntryRefCountPtr CImageBar::FindFreeItem(int pane, int direction) const
{
    const auto isShown = [&](const DirEntryRefCountPtr& item) {
        for (int other = 0; other < m_paneCount; ++other)
            if (GetItem(other) == item)
                return true;
        return false;
    };
    // An empty pane begins before the first one.
    for (int index = m_items.Find(GetItem(pane)) + direction; index >= 0 && index < m_items.GetCount();
         index += direction)
        if (!isShown(m_items[index]))
            return m_items[index];
    return {};
}

void CImageBar::ShowItem(int pane, const DirEntryRefCountPtr& item)
{
    if (m_items.Find(item) < 0 || GetItem(pane) == item)
        return;
    for (int other = 0; other < m_paneCount; ++other) // they change places
        if (const DirEntryRefCountPtr former = GetItem(pane); GetItem(other) == item)
            Pane(other).Show(former, former ? m_findThumbnail(former) : QImage(), m_readAhead);
    Pane(pane).Show(item, m_findThumbnail(item), m_readAhead);
    Q_EMIT ItemsShown();
    if (pane == m_active)
        Q_EMIT ActivePaneChanged();
    ReadAhead();
}

int CImageBar::MoveUp()
{
    int filled = 0;
    for (int index = 0; index < m_paneCount; ++index)
        if (const DirEntryRefCountPtr item = GetItem(index))
            ShowItem(filled++, item);
    return filled;
}

void CImageBar::Forget(const DirEntryRefCountPtr& item)
{
    m_readAhead.Forget(item);
    for (int index = 0; index < m_paneCount; ++index)
        if (GetItem(index) == item)
            Pane(index).Reload();
}

// Once all that is seen is there: the next two pictures of the pane that is used, then the one before. Only the next
// one while all panes hold every pixel.
void CImageBar::ReadAhead()
{
    for (int index = 0; index < m_paneCount; ++index)
        if (GetItem(index) && !Pane(index).View().GetPage().isComplete)
            return m_readAhead.Stop();
    if (!GetActiveItem())
        return;
    CDirRefTable wanted;
    const auto isShown = [this](const DirEntryRefCountPtr& item) {
        return std::ranges::any_of(m_panes, [&](const auto* pane) { return pane->GetEntry() == item; });
    };
    const int from = m_items.Find(GetActiveItem());
    const CCImageView& view = ActiveView();
    const bool isLarge = view.WantsAllPixels() && m_paneCount > 2;
    for (const auto& [direction, count] : {std::pair{1, isLarge ? 1 : 2}, {-1, isLarge ? 0 : 1}})
        for (int index = from + direction, found = 0; index >= 0 && index < m_items.GetCount() && found < count;
             index += direction)
            if (!isShown(m_items[index])) {
                wanted.Add(m_items[index]);
                ++found;
            }
    orv::PageOrder like;
    if (!view.WantsAllPixels())
        like.box = view.GetFitBox({});
    like.useRawPreview = m_options.Get<orv::CDisplayOptions>()->useRAWEmbeddedPreview;
    like.colours = view.GetColorManager();
    m_readAhead.Want(wanted, like);
}

// ---- The pane that is used

void CImageBar::SetActivePane(int pane, bool takesKeyboard)
{
    if (pane >= m_paneCount)
        return;
    const bool isOther = std::exchange(m_active, pane) != pane;
    for (int index = 0; index < MostPanes; ++index)
        Pane(index).SetActive(index == pane && m_paneCount > 1);
    if (takesKeyboard && !ActiveView().hasFocus())
        ActiveView().setFocus();
    if (isOther)
        ReadAhead();
    Q_EMIT ActivePaneChanged();
}

// ---- Zoom and place

template<class Call>
void CImageBar::ForZoomedPanes(Call call)
{
    const bool all = m_options.Get<CCompareOptions>()->compareZoomLock;
    const QScopedValueRollback following(m_isFollowing, true);
    for (int index = 0; index < m_paneCount; ++index)
        if (all || index == m_active)
            call(Pane(index).View());
}

void CImageBar::SetZoomMode(ZoomMode mode)
{
    ForZoomedPanes([mode](CCImageView& view) { view.SetZoomMode(mode); });
    for (int index = m_paneCount; index < MostPanes; ++index)
        Pane(index).View().SetZoomModeForNext(mode);
}

void CImageBar::SetZoom(double zoom)
{
    ForZoomedPanes([zoom](CCImageView& view) { view.SetZoom(zoom); });
}

void CImageBar::StepZoom(int direction, std::optional<QPointF> position)
{
    ForZoomedPanes([=](CCImageView& view) { view.SetZoom(orv::NextZoomStep(view.GetZoom(), direction), position); });
}

// ---- Looks

void CImageBar::ApplyOptions()
{
    const auto options = m_options.Get<CCompareOptions>().Lock();
    const auto display = m_options.Get<orv::CDisplayOptions>();
    const bool warns = options->compareOEWarning || options->compareUEWarning;
    const orv::ExposureLimits limits{
        options->compareOEWarning, options->compareUEWarning, options->compareOEThreshold, options->compareUEThreshold};
    for (CComparatorViewWnd* pane : m_panes) {
        pane->ShowParts(options->compareHistogram, options->compareText, options->prevNextButtons && m_paneCount > 1);
        pane->Histogram().SetChannels(
            options->compareHistRed, options->compareHistGreen, options->compareHistBlue, options->compareHistGrey);
        pane->View().SetExposureWarning(warns, limits);
        pane->View().SetBackground({});
        pane->View().SetGamma(display->useGamma ? display->gammaVal.Get() : 1);
        pane->View().SetUseRawPreview(display->useRAWEmbeddedPreview);
        pane->View().SetEnlarging(
            display->viewingResampleLevel == 1 ? orv::Enlarging::Squares : orv::Enlarging::Smooth);
    }
    FitTexts();
}

void CImageBar::FitTexts()
{
    int height = 0;
    for (int index = 0; index < m_paneCount; ++index)
        height = std::max(height, Pane(index).Texts().heightForWidth(Pane(index).width()));
    for (CComparatorViewWnd* pane : m_panes)
        pane->Texts().setFixedHeight(height);
}

void CImageBar::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    QMetaObject::invokeMethod(this, &CImageBar::FitTexts, Qt::QueuedConnection); // when the panes have their widths
}
