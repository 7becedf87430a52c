#include "Products/Mirell/Print/Preview/CPrintPreview.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPainter>

using namespace orv;

struct CPrintPreview::Proof {
    Proof(const PrintSetup& setup, const LockedRefPtr<CColorMgtOptions>& options)
        : colours(setup.colours)
        , isForFiles(setup.IsForFiles())
        , managers(isForFiles ? CMultiMonitorColorManager(options) : CMultiMonitorColorManager(options, colours))
    {
    }
    const CPrintColorManagementOptions colours; // the managers look here
    const bool isForFiles;
    CMultiMonitorColorManager managers;
};

CPrintPreview::CPrintPreview(CPrintImages images, LockedRefPtr<CColorMgtOptions> options)
    : m_images(std::move(images))
    , m_options(std::move(options))
{
    setMinimumSize(240, 240);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setAccessibleName(Str(167001, "Preview of the page"));
}

CPrintPreview::~CPrintPreview()
{
    m_port.Close();
}

CPageDrafts::Colours CPrintPreview::GetColours()
{
    if (!m_options)
        return {};
    if (!m_proof || !(m_proof->colours == m_setup.colours) || m_proof->isForFiles != m_setup.IsForFiles())
        m_proof = std::make_shared<Proof>(m_setup, m_options);
    const std::shared_ptr<CColorManager> manager = m_proof->managers.GetForWindow(*this);
    return {manager.get(), [manager, proof = m_proof](CColorManager*) {}}; // keeps what the manager looks at
}

QRect CPrintPreview::GetPageRect() const
{
    constexpr int Margin = 20;
    const QSize room = size() - QSize(2 * Margin, 2 * Margin);
    const QSize page = m_setup.GetPaper().scaled(room.expandedTo({1, 1}), Qt::KeepAspectRatio).expandedTo({1, 1});
    return {(width() - page.width()) / 2, (height() - page.height()) / 2, page.width(), page.height()};
}

void CPrintPreview::Show(const PrintSetup& setup, int page)
{
    m_setup = setup;
    m_page = page;
    const QSize size = GetPageRect().size() * devicePixelRatioF();
    m_runner.Run([this, port = m_port, setup, page, size, images = m_images, drafts = m_drafts, colours = GetColours()](
                     const std::stop_token& stop) {
        const CPrintPages pages(setup, images);
        const Facts facts{std::clamp(page, std::min(1, pages.GetCount()), pages.GetCount()), pages.GetCount(),
            pages.GetColumns().most, pages.GetRows().most, pages.GetColumns().count, pages.GetRows().count};
        const auto show = [&] { // laid out anew each time: a picture may turn out to have another shape
            const QImage image = drafts->Draw(pages, pages.GetPage(facts.page), size, colours);
            port.Post([this, image, facts, stop] {
                if (stop.stop_requested())
                    return;
                m_shown = image;
                m_facts = facts;
                update();
                Q_EMIT LaidOut(facts);
            });
        };
        show();
        drafts->Load(pages, pages.GetPage(facts.page), size, stop, show);
    });
}

QString CPrintPreview::GetValueText() const
{
    return m_facts ? Str(13319, "Page %1 of %2").arg(m_facts->page).arg(m_facts->pageCount) : QString();
}

void CPrintPreview::resizeEvent(QResizeEvent* /*event*/)
{
    if (m_facts)
        Show(m_setup, m_page);
}

void CPrintPreview::PaintControl(QPainter& painter)
{
    painter.fillRect(rect(), Look::Canvas());
    const QRect page = GetPageRect();
    painter.fillRect(page, Qt::white);
    if (m_facts && m_facts->pageCount > 0) {
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(page, m_shown);
        return;
    }
    painter.setPen(QColor(0x404040));
    painter.drawText(page.adjusted(24, 24, -24, -24), Qt::AlignCenter | Qt::TextWordWrap,
        m_facts ? Str(
            13395, "The pictures don't fit on the page. Choose smaller margins, smaller pictures or larger paper.")
                : Str(13391, "Preparing the pictures…"));
}
