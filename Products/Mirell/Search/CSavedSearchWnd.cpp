#include "Products/Mirell/Search/CSavedSearchWnd.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SearchRules/SavedSearchCommands.h"
#include "Products/Mirell/SearchRules/SavedSearchUT.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QMenu>
#include <QToolButton>

using orv::Str;

CSavedSearchWnd::CSavedSearchWnd(IBrowser& browser, std::function<SavedSearch()> getCurrent, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
    , m_getCurrent(std::move(getCurrent))
    , m_names(new QComboBox)
    , m_delete(IconButton(QStringLiteral("trash3"), Str(123030, "Delete this search")))
{
    m_names->setPlaceholderText(Str(123031, "Saved searches"));
    m_names->setAccessibleName(Str(123031, "Saved searches"));
    m_names->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    QToolButton* save = IconButton(QStringLiteral("bookmark-plus"), Str(123032, "Save this search"));
    auto* menu = new QMenu(save);
    menu->addAction(Str(123033, "Save"), this, &CSavedSearchWnd::Save);
    menu->addAction(Str(123034, "Save as…"), this, &CSavedSearchWnd::SaveAs);
    connect(save, &QToolButton::clicked, this, [=] { menu->popup(save->mapToGlobal(save->rect().bottomLeft())); });

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(4);
    row->addWidget(m_names, 1);
    row->addWidget(save);
    row->addWidget(m_delete);
    connect(m_names, &QComboBox::activated, this, [this] { LoadSearch(GetName()); });
    connect(m_names, &QComboBox::currentIndexChanged, this, [this](int index) { m_delete->setEnabled(index >= 0); });
    connect(m_delete, &QToolButton::clicked, this, [this] { ConfirmDeleteSavedSearch(m_browser, GetName()); });
    RefillList();

    WatchSavedSearches(*this, [this] { RefillList(); });
}

QString CSavedSearchWnd::GetName() const
{
    return m_names->currentIndex() < 0 ? QString() : m_names->currentText();
}

void CSavedSearchWnd::SelectName(const QString& name)
{
    m_names->setCurrentIndex(name.isEmpty() ? -1 : m_names->findText(name, Qt::MatchExactly | Qt::MatchCaseSensitive));
}

void CSavedSearchWnd::RefillList()
{
    const QString chosen = GetName();
    m_names->clear();
    m_names->addItems(EnumSavedSearches());
    m_names->setEnabled(m_names->count() > 0);
    SelectName(chosen);
    m_delete->setEnabled(m_names->currentIndex() >= 0);
}

bool CSavedSearchWnd::LoadSearch(const QString& name)
{
    const orv::Result<SavedSearch> search = LoadSavedSearch(name, m_browser.GetDataManager()->GetMetadataHandler());
    if (!search) {
        MirellMessageBox(window(), Str(21421, "The saved search can't be opened."));
        SelectName({}); // the fields still hold another search
        return false;
    }
    SelectName(name);
    Q_EMIT Loaded(*search);
    return true;
}

bool CSavedSearchWnd::Save()
{
    return GetName().isEmpty() ? SaveAs() : SaveUnder(GetName());
}

bool CSavedSearchWnd::SaveAs()
{
    const auto name = AskForSearchName(m_browser);
    return name && SaveUnder(*name);
}

bool CSavedSearchWnd::SaveUnder(const QString& name)
{
    if (!SaveSavedSearch(name, m_getCurrent(), m_browser.GetDataManager()->GetMetadataHandler())) {
        MirellMessageBox(window(), Str(21422, "The search can't be saved."));
        return false;
    }
    RefillList();
    SelectName(name);
    TellAllWindows(SavedSearchUT(SavedSearchUT::Action::SavedAs, name));
    Q_EMIT Saved();
    return true;
}
