#include "Products/Mirell/Baskets/CImageBasketBar.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Baskets/CImageBasket.h"
#include "Products/Mirell/Baskets/CImageBasketGroup.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"

#include <QApplication>
#include <QLabel>
#include <QSignalBlocker>
#include <QTabBar>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

CImageBasketBar::CImageBasketBar(IBrowser& browser, CImageBasketGroup& baskets)
    : m_baskets(baskets)
    , m_tabs(new QTabBar)
    , m_new(IconButton(u"plus-lg"_s, Str(221024, "New basket")))
    , m_basket(std::make_unique<CImageBasket>(browser, baskets, this))
    , m_foot(new QWidget)
    , m_missing(Note({}))
    , m_removeGone(TextButton(u"x-lg"_s, Str(221025, "Take out what is gone")))
{
    m_tabs->setDrawBase(false);
    m_tabs->setExpanding(false);
    m_tabs->setElideMode(Qt::ElideRight);
    m_tabs->setChangeCurrentOnDrag(true); // pictures go from one basket into another
    m_tabs->setAccessibleName(Str(221026, "Baskets"));
    m_tabs->setContextMenuPolicy(Qt::CustomContextMenu);
    auto* tabs = new QHBoxLayout;
    tabs->setContentsMargins(0, 0, 0, 0);
    tabs->setSpacing(0);
    tabs->addWidget(m_tabs);
    tabs->addWidget(m_new);
    tabs->addStretch();
    auto* foot = new QHBoxLayout(m_foot);
    foot->setContentsMargins(12, 4, 12, 4);
    foot->addWidget(m_missing, 1);
    foot->addWidget(m_removeGone);
    m_foot->hide();
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addLayout(tabs);
    all->addWidget(m_basket->GetListCtrl(), 1);
    all->addWidget(m_foot);
    setFocusProxy(m_basket->GetListCtrl());

    connect(m_tabs, &QTabBar::currentChanged, this, [this](int basket) { m_baskets.SetActive(basket); });
    connect(m_tabs, &QTabBar::tabBarDoubleClicked, this, &CImageBasketBar::RenameWanted);
    connect(m_tabs, &QWidget::customContextMenuRequested, this, [this](QPoint at) {
        if (const int tab = m_tabs->tabAt(at); tab >= 0)
            m_tabs->setCurrentIndex(tab);
        Q_EMIT MenuWanted(m_tabs->mapToGlobal(at));
    });
    connect(m_new, &QToolButton::clicked, this, &CImageBasketBar::NewBasketWanted);
    connect(m_removeGone, &QToolButton::clicked, &baskets, &CImageBasketGroup::RemoveGone);
    connect(&baskets, &CImageBasketGroup::BasketsChanged, this, &CImageBasketBar::ShowTabs);
    connect(&baskets, &CImageBasketGroup::MissingChanged, this, &CImageBasketBar::ShowMissing);
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive && isVisible()) // other programs may have moved some
            m_baskets.LookForMissing();
    });
    ShowTabs();
}

CImageBasketBar::~CImageBasketBar()
{
    delete m_basket->GetListCtrl(); // before the controller that it asks
}

void CImageBasketBar::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    m_baskets.LookForMissing();
}

void CImageBasketBar::ShowTabs()
{
    const QSignalBlocker quiet(m_tabs);
    while (m_tabs->count() > m_baskets.GetCount())
        m_tabs->removeTab(m_tabs->count() - 1);
    for (int basket = 0; basket < m_baskets.GetCount(); ++basket) {
        const QString title = QString(m_baskets.GetTitle(basket)).replace(u'&', u"&&"_s);
        if (basket == m_tabs->count())
            m_tabs->addTab(title);
        else
            m_tabs->setTabText(basket, title);
    }
    m_tabs->setCurrentIndex(m_baskets.GetActive());
    m_new->setEnabled(m_baskets.CanAddBasket());
    ShowMissing();
    if (isVisible())
        m_baskets.LookForMissing();
}

void CImageBasketBar::ShowMissing()
{
    const auto& [gone, away] = m_baskets.GetMissing();
    QStringList sentences;
    if (gone > 0)
        sentences << Str(gone == 1 ? orv::TextId(221027, "One picture isn't there any more.")
                                   : orv::TextId(221028, "%1 pictures aren't there any more."))
                         .arg(gone);
    if (away > 0)
        sentences << Str(away == 1 ? orv::TextId(221029, "One is in a folder or on a drive that isn't there.")
                                   : orv::TextId(221030, "%1 are in folders or on drives that aren't there."))
                         .arg(away);
    m_missing->setText(sentences.join(u' '));
    m_removeGone->setVisible(gone > 0);
    m_foot->setVisible(!sentences.isEmpty());
}
