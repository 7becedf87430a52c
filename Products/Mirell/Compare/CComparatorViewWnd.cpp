#include "Products/Mirell/Compare/CComparatorViewWnd.h"

#include "Common/PImage/CDIB.h"
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Compare/CCImageView.h"
#include "Products/Mirell/Compare/CCompareButtonBar.h"
#include "Products/Mirell/Compare/CCompareMenu.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/PictureView/StandIn.h"

#include <QDropEvent>
#include <QMimeData>
#include <QPainter>
#include <QVBoxLayout>

using orv::Str;

namespace {
constexpr int FrameWidth = 2;
constexpr int PictureShare = 4, HistogramShare = 1; // of the height
} // namespace

CComparatorViewWnd::CComparatorViewWnd(CCImageView* view, CCompareButtonBar* buttons, QWidget* parent)
    : QWidget(parent)
    , m_view(view)
    , m_histogram(new HistogramDisplay(this))
    , m_texts(new CCompareMenu(this))
    , m_buttons(buttons)
{
    setAcceptDrops(true);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(FrameWidth, FrameWidth, FrameWidth, FrameWidth);
    column->setSpacing(0);
    column->addWidget(view, PictureShare);
    column->addWidget(m_histogram, HistogramShare);
    column->addWidget(m_texts);
    column->addWidget(buttons);
    m_histogram->setMinimumHeight(0);
    m_histogram->setFocusPolicy(Qt::NoFocus);
    m_view->installEventFilter(this);
    connect(view, &orv::ImageView::PageChanged, this, &CComparatorViewWnd::OnPageChanged);
}

CComparatorViewWnd::~CComparatorViewWnd()
{
    m_port.Close();
}

void CComparatorViewWnd::Show(const DirEntryRefCountPtr& entry, const QImage& thumbnail, CReadAhead& readAhead)
{
    if (entry == m_entry)
        return;
    if (m_entry && m_view->GetPage().isComplete)
        readAhead.Keep({m_entry, m_view->GetImage(), m_view->GetPage()});
    m_entry = entry;
    m_view->setAccessibleName(entry ? entry->GetDisplayName() : Str(268231, "No picture"));
    if (!entry) {
        m_view->SetImage(nullptr);
        return;
    }
    if (auto ready = readAhead.Take(entry))
        return m_view->SetImage(std::move(ready->image), ready->page);
    orv::EarlyPage begun = readAhead.TakeUnfinished(entry);
    const auto image = begun.loader ? begun.image : orv::OpenImageShared(entry->GetPath());
    m_view->Expect(std::move(begun));
    m_view->SetImage(image, thumbnail.isNull() ? orv::ViewPage() : MakeStandIn(*entry, thumbnail));
}

void CComparatorViewWnd::Reload()
{
    if (m_entry)
        m_view->ReloadFrom(m_entry->GetPath());
}

void CComparatorViewWnd::OnPageChanged()
{
    const orv::ViewPage& page = m_view->GetPage();
    m_view->SetMessage(!m_entry                                     ? Str(268231, "No picture")
            : !page.isComplete                                      ? QString()
            : page.error == orv::PlugInDamaged && !page.HasPixels() ? Str(1511, "The picture can't be opened.")
                                                                    : page.errorText);
    if (page.isComplete || !m_entry)
        CountTones();
}

void CComparatorViewWnd::CountTones()
{
    m_threads.QuitAll(false);
    if (m_histogram->isHidden() && !m_countsAlways)
        return;
    m_threads.Start(QStringLiteral("Histogram"), [this, port = m_port, pixels = m_view->GetPage().dib](auto& quit) {
        const orv::ImageHistogram histogram(pixels);
        if (!quit.IsQuitRequested())
            port.Post([this, histogram] {
                m_histogram->SetHistogram(histogram);
                Q_EMIT TonesCounted(histogram);
            });
    });
}

void CComparatorViewWnd::CountTonesFor(bool somebody)
{
    m_countsAlways = somebody;
    if (somebody)
        CountTones();
}

void CComparatorViewWnd::ShowParts(bool histogram, bool texts, bool buttons)
{
    const bool countsNow = histogram && m_histogram->isHidden();
    m_histogram->setVisible(histogram);
    m_texts->setVisible(texts);
    m_buttons->setVisible(buttons);
    if (countsNow)
        CountTones();
}

void CComparatorViewWnd::SetActive(bool active)
{
    if (std::exchange(m_isActive, active) != active)
        update();
}

void CComparatorViewWnd::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.fillRect(rect(), m_isActive ? Look::Accent() : Look::Canvas());
    if (m_isActive)
        painter.fillRect(rect().adjusted(FrameWidth, FrameWidth, -FrameWidth, -FrameWidth), Look::Canvas());
}

bool CComparatorViewWnd::eventFilter(QObject* view, QEvent* event)
{
    if (event->type() == QEvent::FocusIn)
        Q_EMIT Used();
    return QWidget::eventFilter(view, event);
}

// One of the pictures from below. What isn't compared is refused by the window.
void CComparatorViewWnd::dragEnterEvent(QDragEnterEvent* event)
{
    if (GetFilePaths(*event->mimeData()).size() != 1)
        return;
    event->setDropAction(Qt::CopyAction); // never a move: its source would delete the file
    event->accept();
}

void CComparatorViewWnd::dropEvent(QDropEvent* event)
{
    event->setDropAction(Qt::CopyAction);
    event->accept();
    Q_EMIT FileDropped(GetFilePaths(*event->mimeData()).value(0));
}
