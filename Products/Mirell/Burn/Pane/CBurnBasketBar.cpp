#include "Products/Mirell/Burn/Pane/CBurnBasketBar.h"

#include "Common/Settings/CBurnBasketOptions.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Burn/Model/CBurnBasket.h"
#include "Products/Mirell/Burn/Pane/CBurnFileList.h"
#include "Products/Mirell/Burn/Pane/CBurnFolderTreeCtrl.h"
#include "Products/Mirell/Burn/Pane/CBurnSizeCtrl.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QComboBox>
#include <QPushButton>
#include <QSplitter>
#include <QVBoxLayout>

using orv::Str;

CBurnBasketBar::CBurnBasketBar(IBrowser& browser, CBurnBasket& basket)
    : m_browser(browser)
    , m_basket(basket)
    , m_splitter(new QSplitter)
    , m_folders(new CBurnFolderTreeCtrl(basket, *browser.GetDataManager(), m_splitter))
    , m_list(std::make_unique<CBurnFileList>(browser, basket, *m_folders, m_splitter))
    , m_size(new CBurnSizeCtrl)
    , m_disc(new QComboBox)
{
    m_splitter->addWidget(m_folders);
    m_splitter->addWidget(m_list->GetListCtrl());
    m_splitter->setChildrenCollapsible(false);
    const auto ratio = browser.GetOptions()->Get<orv::CBurnBasketOptions>()->paneSizeRatio;
    m_splitter->setStretchFactor(0, 0);
    m_splitter->setStretchFactor(1, 1);
    m_splitter->setSizes({std::max(ratio[0], 1) * 100, std::max(ratio[1], 1) * 100});

    m_disc->setAccessibleName(Str(227877, "Size of the disc"));
    for (int size = 0; size <= static_cast<int>(DiscSize::BluRay50); ++size)
        m_disc->addItem(GetDiscSizeName(static_cast<DiscSize>(size)));
    QPushButton* const burn = PushButton(Str(227878, "Burn…"));
    auto* const foot = new QHBoxLayout;
    foot->setContentsMargins(12, 4, 12, 6);
    foot->setSpacing(12);
    foot->addWidget(m_size, 1);
    foot->addWidget(m_disc);
    foot->addWidget(burn);
    auto* const all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addWidget(m_splitter, 1);
    all->addLayout(foot);
    setFocusProxy(m_list->GetListCtrl());

    connect(burn, &QPushButton::clicked, this, &CBurnBasketBar::BurnWanted);
    connect(m_folders, &CBurnFolderTreeCtrl::MenuWanted, this, &CBurnBasketBar::MenuWanted);
    connect(
        m_disc, &QComboBox::activated, this, [this](int size) { m_basket.SetDiscSize(static_cast<DiscSize>(size)); });
    connect(&basket, &CBurnBasket::SizeChanged, this, &CBurnBasketBar::ShowSize);
    connect(&basket, &CBurnBasket::Changed, burn, [&basket, burn] { burn->setEnabled(basket.CanBeBurned()); });
    burn->setEnabled(basket.CanBeBurned());
    ShowSize();
}

CBurnBasketBar::~CBurnBasketBar()
{
    const QList<int> sizes = m_splitter->sizes();
    if (const int all = sizes[0] + sizes[1]; all > 0 && isVisible()) {
        const int folders = std::clamp((sizes[0] * 10 + all / 2) / all, 1, 9);
        m_browser.GetOptions()->Get<orv::CBurnBasketOptions>().Lock()->paneSizeRatio = {folders, 10 - folders};
    }
    delete m_list->GetListCtrl(); // before the controller that it asks
}

bool CBurnBasketBar::IsInFolders() const
{
    return m_folders->hasFocus();
}

void CBurnBasketBar::ShowSize()
{
    m_disc->setCurrentIndex(static_cast<int>(m_basket.GetDiscSize()));
    m_size->Show(m_basket.GetBytes(), GetDiscBytes(m_basket.GetDiscSize()), m_basket.GetFileCount());
}
