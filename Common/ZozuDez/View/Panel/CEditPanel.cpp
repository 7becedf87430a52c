#include "Common/ZozuDez/View/Panel/CEditPanel.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/View/Panel/CMenuFilter.h"

#include <QStackedLayout>

namespace orv {

CEditPanel::CEditPanel(CEditMgr& session, std::span<const FilterMenuItem> filters, QWidget* parent)
    : QWidget(parent)
    , m_pMenu(new CMenuFilter(filters))
    , m_pStack(new QStackedLayout(this))
{
    m_pStack->addWidget(m_pMenu);
    CFilterSession* open = &session.Filters();
    connect(m_pMenu, &CMenuFilter::FilterChosen, open,
        [open](const FilterMenuItem& filter) { open->BeginFilter(filter.kind, filter.variant); });
    connect(open, &CFilterSession::FilterOpened, this, [this, open] {
        auto* page = dynamic_cast<IEditPanelPage*>(open->GetFilter());
        ShowPage(page ? page->GetPanelWidget() : dynamic_cast<QWidget*>(open->GetFilter()));
    });
    connect(open, &CFilterSession::FilterClosing, this, [this] { ShowPage(nullptr); });

    const auto enable = [this, document = session.Document().get(), worker = QPointer(&session.Worker())] {
        m_pMenu->widget()->setEnabled(worker && !worker->IsBusy() && document->GetSelectedLayerCount() == 1);
    };
    connect(session.Document().get(), &CEMMultiLayerManager::Changed, this, enable);
    connect(&session.Worker(), &CPreviewWorker::BusyChanged, this, enable);
    enable();
}

CEditPanel::~CEditPanel()
{
    if (m_pPage)
        m_pPage->setParent(nullptr);
}

QString CEditPanel::GetTitle() const
{
    return m_pPage ? Str(142022, "Edit") : Str(142023, "Filters");
}

void CEditPanel::ShowPage(QWidget* page)
{
    if (m_pPage) {
        m_pStack->removeWidget(m_pPage);
        m_pPage->setParent(nullptr);
    }
    m_pPage = page;
    if (page)
        m_pStack->addWidget(page);
    m_pStack->setCurrentWidget(page ? page : m_pMenu);
    Q_EMIT TitleChanged(GetTitle());
}

} // namespace orv
