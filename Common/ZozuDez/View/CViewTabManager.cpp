#include "Common/ZozuDez/View/CViewTabManager.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/ThemeLib/Controls/CZoomSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Filtering/CFilterPreview.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditNavigator.h"
#include "Common/ZozuDez/View/CFullScreenPreview.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"

#include <QComboBox>
#include <QEvent>
#include <QGridLayout>
#include <QPainter>
#include <QScreen>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int NavigatorSide = 200, NavigatorRim = 4, BarHeight = 36;

class CBarSurface : public QWidget {
public:
    using QWidget::QWidget;

protected:
    void paintEvent(QPaintEvent* /*event*/) override { QPainter(this).fillRect(rect(), Look::Bar()); }
};

} // namespace

CViewTabManager::CViewTabManager(QWidget* parent)
    : QWidget(parent)
    , m_pView(new CEditDIBView(this))
    , m_pCorner(new CBarSurface(this))
    , m_showsNavigator(EditSettingsKey(u"Navigator"_s).GetDWORD(u"AutoState"_s, 1))
{
    m_pView->setAccessibleName(Str(142046, "Picture"));
    m_pView->installEventFilter(this);
    setFocusProxy(m_pView);
    m_rulers = {new CRulerControls(Qt::Horizontal, *m_pView, this), new CRulerControls(Qt::Vertical, *m_pView, this)};
    for (CRulerControls* ruler : m_rulers)
        connect(ruler, &CRulerControls::UnitChosen, this, [this](RulerUnit unit) {
            SetRulerUnit(unit);
            Q_EMIT RulerUnitChosen(unit);
        });
    m_pBottomBar = MakeBottomBar();
    m_pNavigator = MakeNavigator();

    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(0);
    grid->addWidget(m_pCorner, 0, 0);
    grid->addWidget(m_rulers[0], 0, 1);
    grid->addWidget(m_rulers[1], 1, 0);
    grid->addWidget(m_pView, 1, 1);
    grid->addWidget(m_pBottomBar, 2, 0, 1, 2);
    grid->setRowStretch(1, 1);
    grid->setColumnStretch(1, 1);

    connect(m_pView, &CLayerView::GeometryChanged, this, &CViewTabManager::OnGeometryChanged);
    ShowChrome();
}

CViewTabManager::~CViewTabManager()
{
    m_pView->disconnect(this);
    m_pView->removeEventFilter(this);
    if (CEditMgr* session = m_pView->GetEditSession())
        session->Attach(nullptr);
}

QWidget* CViewTabManager::MakeBottomBar()
{
    auto* bar = new CBarSurface(this);
    bar->setFixedHeight(BarHeight);
    bar->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // it doesn't keep the window wide
    auto* row = new QHBoxLayout(bar);
    row->setContentsMargins(Look::Step * 2, 0, Look::Step * 2, 0);
    for (QHBoxLayout*& place : m_barPlaces) {
        if (row->count() > 0)
            row->addStretch();
        place = new QHBoxLayout;
        place->setSpacing(Look::Step);
        row->addLayout(place);
    }

    m_pOriginal = TextButton(u"circle-half"_s, Str(26710, "Original"));
    m_pOriginal->setToolTip(Str(29662, "Hold to see the original"));
    connect(m_pOriginal, &QToolButton::pressed, this, [this] { ShowOriginal(true); });
    connect(m_pOriginal, &QToolButton::released, this, [this] { ShowOriginal(false); });
    AddToBottomBar(m_pOriginal, BarPlace::Left);

    auto* zoom = new CZoomSlider(bar);
    zoom->findChild<CZoomSliderCtrl*>()->setFocusPolicy(Qt::TabFocus);
    connect(zoom, &CZoomSlider::ZoomChanged, this, [this, number = zoom->findChild<QComboBox*>()](double percent) {
        m_pView->SetZoom(percent / 100);
        if (number->hasFocus()) // when the key that ended the typing is over
            QMetaObject::invokeMethod(m_pView, qOverload<>(&QWidget::setFocus), Qt::QueuedConnection);
    });
    connect(m_pView, &CLayerView::GeometryChanged, zoom, [this, zoom] { zoom->SetZoom(m_pView->GetZoom() * 100); });
    m_pZoom = zoom;
    AddToBottomBar(zoom, BarPlace::Right);

    QToolButton* actualSize = IconButton(u"1-square"_s, Str(142047, "Actual size"));
    connect(actualSize, &QToolButton::clicked, this, [this] { m_pView->SetZoomMode(ZoomMode::ActualSize); });
    AddToBottomBar(actualSize, BarPlace::Right);

    m_pNavigatorButton = IconButton(u"pip"_s, Str(1001, "Navigator"));
    m_pNavigatorButton->setCheckable(true);
    connect(m_pNavigatorButton, &QToolButton::clicked, this, &CViewTabManager::ShowNavigator);
    AddToBottomBar(m_pNavigatorButton, BarPlace::Right);
    return bar;
}

void CViewTabManager::AddToBottomBar(QWidget* widget, BarPlace place)
{
    m_barPlaces[size_t(place)]->addWidget(widget);
}

QWidget* CViewTabManager::MakeNavigator()
{
    auto* box = new CBarSurface(this);
    box->setAttribute(Qt::WA_OpaquePaintEvent);
    auto* cell = new QGridLayout(box);
    cell->setContentsMargins(NavigatorRim, NavigatorRim, NavigatorRim, NavigatorRim);
    cell->addWidget(new CEditNavigator(*m_pView, box), 0, 0);
    QToolButton* close = IconButton(u"x"_s, Str(142048, "Hide the navigator"), 18);
    close->setIcon(TintedIcon(u"x"_s, Qt::white));
    connect(close, &QToolButton::clicked, this, [this] { ShowNavigator(false); });
    cell->addWidget(close, 0, 0, Qt::AlignTop | Qt::AlignRight);
    return box;
}

// ---- The session's side

void CViewTabManager::SetEditSession(CEditMgr* session)
{
    if (CEditMgr* old = m_pView->GetEditSession()) {
        old->Attach(nullptr);
        old->Filters().disconnect(this);
    }
    m_pView->SetEditSession(session);
    if (!session)
        return;
    session->Attach(this);
    connect(&session->Filters(), &CFilterSession::FilterClosed, this, &CViewTabManager::ShowTab);
}

EditViewport CViewTabManager::GetViewport() const
{
    // Where a preview of another shape is shown, no part of the document answers to what is in sight.
    const QSize canvas = m_pView->GetEditSession() ? m_pView->GetDocument()->GetCanvasSize() : m_pView->GetImageSize();
    return {canvas == m_pView->GetImageSize() ? m_pView->GetVisibleImageRect() : QRect({}, canvas), m_pView->GetZoom()};
}

QSize CViewTabManager::GetScreenSize() const
{
    return screen()->size() * screen()->devicePixelRatio();
}

void CViewTabManager::OnGeometryChanged()
{
    ShowChrome();
    if (GetViewport() == m_toldViewport)
        return;
    m_toldViewport = GetViewport();
    // Not in the middle of the change of the document that has led to it.
    QMetaObject::invokeMethod(
        this,
        [this] {
            if (CEditMgr* session = m_pView->GetEditSession())
                session->Preview().OnViewportChanged();
        },
        Qt::QueuedConnection);
    Q_EMIT ViewportChanged();
}

void CViewTabManager::ShowFullScreen(const CDIBPtr& picture)
{
    CFullScreenPreview::ShowImage(picture, *m_pView);
}

void CViewTabManager::KeepViewPosition(const QTransform& geometry)
{
    m_pView->KeepViewPosition(geometry);
}

// ---- Tabs

void CViewTabManager::SelectTab(ViewTab tab)
{
    if (std::exchange(m_tab, tab) == tab)
        return;
    ShowTab();
    Q_EMIT TabChanged(GetCurrentTab());
}

void CViewTabManager::ShowOriginal(bool show)
{
    if (std::exchange(m_showsOriginal, show) == show)
        return;
    ShowTab();
    Q_EMIT TabChanged(GetCurrentTab());
}

void CViewTabManager::SetTabImage(ViewTab tab, const ViewImage& image)
{
    const bool wasEmpty = !std::exchange(m_images[size_t(tab)], image).pixels;
    if (tab == GetCurrentTab() && (image.pixels || !wasEmpty))
        ShowTab();
}

void CViewTabManager::ShowTab()
{
    const ViewTab tab = GetCurrentTab();
    ViewImage image = m_images[size_t(tab)];
    if (!image.pixels && tab == ViewTab::Original && m_pView->GetDocument())
        image = {m_pView->GetDocument()->GetAuxiliaryImage(), {}};
    // Without a filter a tool may show previews too.
    const CEditMgr* session = m_pView->GetEditSession();
    m_pView->SetShowPreviews(tab == ViewTab::Preview || !session || !session->Filters().IsOpen());
    m_pView->SetImage(image.pixels, image.size);
    m_pView->ShowOverlays(tab != ViewTab::Original);
}

// ---- What stands around the picture

void CViewTabManager::ShowRulers(bool show)
{
    if (std::exchange(m_showsRulers, show) == show)
        return;
    m_pView->Guides().SetVisible(show);
    ShowChrome();
    Q_EMIT RulersShown(show);
}

void CViewTabManager::SetRulerUnit(RulerUnit unit)
{
    for (CRulerControls* ruler : m_rulers)
        ruler->SetUnit(unit);
}

void CViewTabManager::SetRulerResolution(double across, double down)
{
    m_rulers[0]->SetResolution(across);
    m_rulers[1]->SetResolution(down);
}

void CViewTabManager::ShowNavigator(bool show)
{
    m_showsNavigator = show;
    EditSettingsKey(u"Navigator"_s).SetDWORD(u"AutoState"_s, show);
    ShowChrome();
}

void CViewTabManager::ShowViewChrome(bool show)
{
    m_showsChrome = show;
    ShowChrome();
}

void CViewTabManager::ShowChrome()
{
    for (QWidget* part : std::initializer_list<QWidget*>{m_pCorner, m_rulers[0], m_rulers[1]})
        part->setVisible(m_showsChrome && m_showsRulers);
    m_pBottomBar->setVisible(m_showsChrome);
    // In a narrow bar the zoom gives way, then the word beside an icon.
    const auto hasRoom = [this](int more) { return m_pBottomBar->layout()->minimumSize().width() + more <= width(); };
    const int zoomWidth = m_pZoom->minimumSizeHint().width() + Look::Step,
              wordWidth = m_pOriginal->fontMetrics().horizontalAdvance(m_pOriginal->text()) + Look::Step;
    const bool hasWord = m_pOriginal->toolButtonStyle() != Qt::ToolButtonIconOnly;
    m_pZoom->setVisible(hasRoom((m_pZoom->isHidden() ? zoomWidth : 0) + (hasWord ? 0 : wordWidth)));
    m_pOriginal->setToolButtonStyle(
        hasRoom(hasWord ? 0 : wordWidth) ? Qt::ToolButtonTextBesideIcon : Qt::ToolButtonIconOnly);
    m_pNavigatorButton->setChecked(m_showsNavigator);

    const QSize picture = m_pView->GetImageSize().scaled(NavigatorSide, NavigatorSide, Qt::KeepAspectRatio);
    QRect place({}, picture.expandedTo({32, 32}) + QSize(2, 2) * NavigatorRim);
    place.moveBottomRight(m_pView->geometry().bottomRight() - QPoint(Look::PaneMargin, Look::PaneMargin));
    m_pNavigator->setGeometry(place);
    m_pNavigator->setVisible(m_showsChrome && m_showsNavigator && m_pView->IsViewSmallerThanImage()
        && m_pView->width() > place.width() * 3 / 2 && m_pView->height() > place.height() * 3 / 2);
}

bool CViewTabManager::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Move)
        ShowChrome();
    return QWidget::eventFilter(watched, event);
}

} // namespace orv
