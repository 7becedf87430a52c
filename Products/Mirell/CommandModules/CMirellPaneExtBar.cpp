#include "Products/Mirell/CommandModules/CMirellPaneExtBar.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/CommandModules/ModuleItems.h"

#include <QMouseEvent>

namespace {

// The module's window on the screen.
class CModulePaneView : public QWidget {
public:
    CModulePaneView(IManageHost& host, const orv_pane& table, uint32_t index)
        : m_host(host)
        , m_table(table)
    {
        m_callbacks = {sizeof m_callbacks, this,
            [](void* ctx) { // on any thread
                auto* const self = static_cast<CModulePaneView*>(ctx);
                self->m_port.Post([self] { self->update(); });
            }};
        if (table.open(index, &m_callbacks, &m_instance) != ORV_OK)
            m_instance = nullptr;
        setAttribute(Qt::WA_OpaquePaintEvent);
        setMinimumSize(100, 100);
        connect(&host.GetFrameWnd()->Actions(), &CommandActions::Updated, this, &CModulePaneView::Follow);
    }

    ~CModulePaneView() override
    {
        m_port.Close();
        if (m_instance)
            m_table.close(m_instance);
    }

protected:
    void showEvent(QShowEvent* /*event*/) override { Follow(); }

    void paintEvent(QPaintEvent* /*event*/) override
    {
        const qreal scale = devicePixelRatio();
        QImage image((QSizeF(size()) * scale).toSize(), QImage::Format_RGB32);
        image.fill(Look::Pane());
        QPainter painter(&image);
        QFont own = font();
        own.setPixelSize(qRound(QFontInfo(own).pixelSize() * scale));
        painter.setFont(own);
        orv_pane_paint paint{.size = sizeof paint,
            .width = uint32_t(image.width()),
            .height = uint32_t(image.height()),
            .scale = float(scale),
            .stride = image.bytesPerLine(),
            .pixels = reinterpret_cast<uint32_t*>(image.bits()),
            .ground = Look::Pane().rgb(),
            .text = Look::Text().rgb(),
            .quiet_text = Look::Dim().rgb(),
            .accent = Look::Accent().rgb(),
            .ctx = &painter,
            .draw_text =
                [](void* ctx, int x, int y, int width, uint32_t color, const char* text) {
                    auto& to = *static_cast<QPainter*>(ctx);
                    const QFontMetrics metrics = to.fontMetrics();
                    to.setPen(QColor::fromRgb(color));
                    to.drawText(x, y + metrics.ascent(),
                        metrics.elidedText(QString::fromUtf8(text).simplified(), Qt::ElideRight, width));
                },
            .line_height = painter.fontMetrics().height()};
        if (m_instance)
            m_table.paint(m_instance, &paint);
        painter.end();
        image.setDevicePixelRatio(scale);
        QPainter(this).drawImage(0, 0, image);
    }

    void mouseReleaseEvent(QMouseEvent* event) override
    {
        const QPointF point = event->position() * devicePixelRatio();
        if (m_instance && m_table.click && event->button() == Qt::LeftButton && rect().contains(event->pos()))
            m_table.click(m_instance, int(point.x()), int(point.y()));
    }

private:
    void Follow()
    {
        if (!m_instance || !isVisible())
            return;
        const CDirRefTable chosen = m_host.GetEntries(EntrySource::ItemSelection);
        const CModuleItems items(chosen);
        if (m_knowsSelection && items.Paths() == m_paths)
            return;
        m_knowsSelection = true;
        m_paths = items.Paths();
        m_table.select(m_instance, items.Records().data(), uint32_t(items.Records().size()));
        update();
    }

    IManageHost& m_host;
    const orv_pane& m_table;
    orv_pane_host m_callbacks{};
    void* m_instance = nullptr;
    orv::UiPort m_port{this};
    std::vector<std::string> m_paths; // that it knows
    bool m_knowsSelection = false;
};

} // namespace

CMirellPaneExtBar::CMirellPaneExtBar(int id, IManageHost& host, const orv_pane& table, uint32_t index)
    : CMirellDockingControlBar(id, host.GetFrameWnd())
    , m_host(host)
    , m_table(table)
    , m_index(index)
{
    setWindowTitle(QString::fromUtf8(table.panes[index].name));
    setAccessibleName(windowTitle());
}

void CMirellPaneExtBar::OnFirstShow()
{
    setWidget(new CModulePaneView(m_host, m_table, m_index));
}
