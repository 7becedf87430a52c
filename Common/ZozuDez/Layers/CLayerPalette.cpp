#include "Common/ZozuDez/Layers/CLayerPalette.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ThemeLib/TabOrder.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ZozuDez/Layers/LayerPaletteBars.h"
#include "Common/ZozuDez/Layers/Rows/CLayerPaletteItemContainer.h"
#include "Common/ZozuDez/Layers/Settings/CLayerSettingsHost.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditClipboard.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"

#include <QDropEvent>
#include <QVBoxLayout>

namespace orv {

CLayerPalette::CLayerPalette(CEditMgr& session, QWidget* parent)
    : QWidget(parent)
    , m_session(session)
    , m_blending(new CLayerPaletteBlendingControls(session))
    , m_rows(new CLayerPaletteItemContainer(session))
    , m_settings(new CLayerSettingsHost(session))
    , m_adjustments(new CAdjustmentLayerButtons(session))
    , m_buttons(new CLayerPaletteButtons(session))
{
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(m_blending);
    column->addWidget(Divider());
    column->addWidget(m_rows, 1);
    column->addWidget(Divider());
    column->addWidget(m_settings);
    column->addWidget(m_adjustments);
    column->addWidget(Divider());
    column->addWidget(m_buttons);
    setAcceptDrops(true);
    setFocusProxy(m_rows);

    m_refresh.setSingleShot(true);
    connect(&m_refresh, &QTimer::timeout, this, &CLayerPalette::Refresh);
    const auto refreshSoon = [this] {
        if (isVisible() && !m_refresh.isActive())
            m_refresh.start();
    };
    connect(session.Document().get(), &CEMMultiLayerManager::Changed, this, refreshSoon);
    connect(&session.Tools(), &CToolHost::ToolChanged, this, refreshSoon);
    connect(&session.Worker(), &CPreviewWorker::BusyChanged, this, refreshSoon);
    connect(&session.Filters(), &CFilterSession::FilterOpened, this, refreshSoon);
    connect(&session.Filters(), &CFilterSession::FilterClosed, this, refreshSoon);

    connect(m_rows, &CLayerPaletteItemContainer::ChoiceChanged, this, &CLayerPalette::Refresh);
    connect(m_rows, &CLayerPaletteItemContainer::MenuRequested, this, &CLayerPalette::MenuRequested);
    connect(m_rows, &CLayerPaletteItemContainer::EffectsRequested, this, &CLayerPalette::EffectsRequested);
    connect(m_buttons, &CLayerPaletteButtons::EffectsRequested, this, &CLayerPalette::EffectsRequested);
    connect(m_buttons, &CLayerPaletteButtons::FilesRequested, this, &CLayerPalette::FilesRequested);
    connect(m_settings, &CLayerSettingsHost::WindowChanged, this, &CLayerPalette::PutInTabOrder);
}

void CLayerPalette::Refresh()
{
    m_refresh.stop();
    const LayerCommandFacts facts = m_session.GetCommandFacts();
    const StackFacts stack(facts.document);
    setEnabled(stack.GetCount() > 0 && !m_session.Filters().IsOpen());
    m_blending->Follow(stack);
    m_rows->RefreshItems(stack);
    m_settings->Follow(stack, m_rows->IsMaskChosen());
    m_buttons->UpdateButtons(facts);
}

// Qt puts new controls behind all others of the window.
void CLayerPalette::PutInTabOrder()
{
    PutNextInTabOrder(m_rows, *m_settings);
}

// The keys by which sliders, curves and markers are moved are shortcuts of the window too.
bool CLayerPalette::event(QEvent* event)
{
    constexpr int ownKeys[] = {Qt::Key_Left, Qt::Key_Right, Qt::Key_Up, Qt::Key_Down, Qt::Key_PageUp, Qt::Key_PageDown,
        Qt::Key_Home, Qt::Key_End, Qt::Key_Insert, Qt::Key_Delete, Qt::Key_Space};
    if (event->type() != QEvent::ShortcutOverride || m_rows->hasFocus()
        || std::ranges::count(ownKeys, static_cast<QKeyEvent*>(event)->key()) == 0)
        return QWidget::event(event);
    event->accept();
    return true;
}

void CLayerPalette::showEvent(QShowEvent* /*event*/)
{
    Refresh();
}

void CLayerPalette::dragEnterEvent(QDragEnterEvent* event)
{
    event->setDropAction(Qt::CopyAction); // the files stay where they are
    event->setAccepted(CEditClipboard::CanPaste(event->mimeData()));
}

void CLayerPalette::dropEvent(QDropEvent* event)
{
    event->setDropAction(Qt::CopyAction);
    event->setAccepted(m_session.Clipboard().Paste(event->mimeData()));
}

} // namespace orv
