#include "Products/Mirell/ViewFilter/CViewFilterCtrl.h"

#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CPathBox.h"
#include "Products/Mirell/ViewFilter/CQuickSearch.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QHBoxLayout>

CViewFilterCtrl::CViewFilterCtrl(IBrowser& browser, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
    , m_pathBox(new CPathBox(browser, this))
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(8, 0, 4, 0);
    row->setSpacing(12);
    row->addWidget(m_pathBox, 1);
    if (browser.GetOptions()->Get<orv::CBrowserOptions>()->showSimpleSearch) {
        m_quickSearch = new CQuickSearch(browser, this);
        row->addWidget(m_quickSearch);
    }
    connect(browser.GetViewFilter(), &CViewFilter::StateChanged, this, &CViewFilterCtrl::UpdateFromFilter);
    UpdateFromFilter();
}

// The way to the folder needs the room more.
void CViewFilterCtrl::resizeEvent(QResizeEvent* /*event*/)
{
    if (!m_quickSearch)
        return;
    m_quickSearch->setVisible(width() > 420);
    m_quickSearch->setFixedWidth(std::clamp(width() / 4, 100, 260));
}

void CViewFilterCtrl::UpdateFromFilter()
{
    const CViewFilter& filter = *m_browser.GetViewFilter();
    const DirEntryRefCountPtr folder = filter.GetSingleFolder();
    if (folder && !filter.GetState().IsCombined())
        m_pathBox->SetFolder(folder);
    else
        m_pathBox->SetCaption(filter.GetDescription());
}
