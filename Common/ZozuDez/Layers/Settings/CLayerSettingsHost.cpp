#include "Common/ZozuDez/Layers/Settings/CLayerSettingsHost.h"

#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/Settings/CMaskPropertiesWnd.h"
#include "Common/ZozuDez/Layers/Settings/SettingsWindows.h"
#include "Common/ZozuDez/Session/CEditMgr.h"

#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int RestMs = 100;
constexpr QSize LargestCounted(600, 600);

} // namespace

CLayerSettingsHost::CLayerSettingsHost(CEditMgr& session)
    : m_session(session)
{
    setFrameShape(QFrame::NoFrame);
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    setFocusPolicy(Qt::NoFocus);
    hide();
    m_rest.setSingleShot(true);
    m_rest.setInterval(RestMs);
    connect(&m_rest, &QTimer::timeout, this, &CLayerSettingsHost::CountTones);
}

QSize CLayerSettingsHost::sizeHint() const
{
    return widget() ? widget()->sizeHint() : QSize(0, 0);
}

QSize CLayerSettingsHost::minimumSizeHint() const
{
    return {0, std::min(sizeHint().height(), 64)};
}

bool CLayerSettingsHost::eventFilter(QObject* object, QEvent* event)
{
    if (object == widget() && event->type() == QEvent::LayoutRequest)
        updateGeometry();
    return QScrollArea::eventFilter(object, event);
}

void CLayerSettingsHost::keyPressEvent(QKeyEvent* event)
{
    event->ignore();
}

void CLayerSettingsHost::RemoveWindow()
{
    if (!widget())
        return;
    if (isAncestorOf(window()->focusWidget()))
        parentWidget()->setFocus();
    QWidget* old = takeWidget();
    old->hide();
    old->deleteLater(); // one of its controls may be at work
    m_settings = nullptr;
    m_mask = nullptr;
    m_below.reset();
    ++m_count;
}

CPropsGroup* CLayerSettingsHost::ShowWindow(const QString& title, QWidget* window)
{
    RemoveWindow();
    auto* group = new CPropsGroup(title, CPropsGroup::Style::Panel);
    group->Body()->addWidget(window);
    setWidget(group);
    updateGeometry();
    return group;
}

void CLayerSettingsHost::Follow(const StackFacts& stack, bool isMaskChosen)
{
    const LayerFacts* layer = stack.GetCurrent();
    const QWidget* before = widget();
    if (layer && isMaskChosen) {
        if (!m_mask) {
            auto* mask = new CMaskPropertiesWnd(m_session);
            ShowWindow(Str(416, "Mask"), mask);
            m_mask = mask;
        }
        m_mask->Refresh(layer->properties);
    } else if (const auto settings = layer ? layer->properties.adjustment : nullptr) {
        if (!m_settings || m_settings->GetType() != settings->GetAdjustmentLayerType()) {
            SettingsWindow* window = MakeSettingsWindow(m_session, settings->GetAdjustmentLayerType());
            QToolButton* reset
                = ShowWindow(settings->GetDisplayName(), window)->AddTool(u"arrow-return-left"_s, Str(27035, "Reset"));
            connect(reset, &QToolButton::clicked, window, &SettingsWindow::Reset);
            m_settings = window;
        }
        m_settings->UpdateFromSettings(layer->id, settings);
        const std::vector<LayerFacts> below(stack.layers.begin(), stack.layers.begin() + stack.GetCurrentIndex());
        if (m_settings->NeedsHistogram() && std::exchange(m_below, below) != below)
            m_rest.start();
    } else
        RemoveWindow();
    setVisible(widget());
    if (widget() != before)
        Q_EMIT WindowChanged();
}

void CLayerSettingsHost::CountTones()
{
    if (!m_below)
        return;
    DocumentState document = m_session.Document()->GetState();
    const QSize canvas = document.GetCanvasSize();
    const RenderRequest request{
        .outputSize = canvas.scaled(LargestCounted, Qt::KeepAspectRatio).boundedTo(canvas).expandedTo({1, 1}),
        .endIndex = int(m_below->size()),
        .depth = PixelDepth::Low};
    m_runner.Run(
        [this, document = std::move(document), request, count = ++m_count](const std::stop_token& stop) mutable {
            const CDIBPtr below = FlattenDocument(
                std::exchange(document, {}), request, [&](int, int) { return !stop.stop_requested(); });
            QMetaObject::invokeMethod(this, [this, count, tones = ImageHistogram(below)] {
                if (count == m_count)
                    m_settings->SetHistogram(tones);
            });
        });
}

} // namespace orv
