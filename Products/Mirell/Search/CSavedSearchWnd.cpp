#include "Products/Mirell/Search/CSavedSearchWnd.h"

#include "Common/Platform/Files.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Search/SavedSearchUT.h"

#include <QComboBox>
#include <QFileSystemWatcher>
#include <QHBoxLayout>
#include <QMenu>
#include <QToolButton>

using orv::Str;

CSavedSearchWnd::CSavedSearchWnd(IBrowser& browser, std::function<SavedSearch()> getCurrent, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
    , m_getCurrent(std::move(getCurrent))
    , m_names(new QComboBox)
    , m_delete(IconButton(QStringLiteral("trash"), Str(123030)))
{
    m_names->setPlaceholderText(Str(123031));
    m_names->setAccessibleName(Str(123031));
    m_names->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    QToolButton* save = IconButton(QStringLiteral("bookmark-plus"), Str(123032));
    auto* menu = new QMenu(save);
    menu->addAction(Str(123033), this, &CSavedSearchWnd::Save);
    menu->addAction(Str(123034), this, &CSavedSearchWnd::SaveAs);
    save->setMenu(menu);
    save->setPopupMode(QToolButton::InstantPopup);

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(4);
    row->addWidget(m_names, 1);
    row->addWidget(save);
    row->addWidget(m_delete);
    connect(m_names, &QComboBox::activated, this, [this] { LoadSearch(GetName()); });
    connect(m_names, &QComboBox::currentIndexChanged, this, [this](int index) { m_delete->setEnabled(index >= 0); });
    connect(m_delete, &QToolButton::clicked, this, &CSavedSearchWnd::Delete);
    RefillList();

    // Other windows and the catalog tree rename and delete searches, too.
    const QString folder = orv::CGlobalOptions::GetSavedSearchesFolder();
    static_cast<void>(orv::CreateFolders(folder));
    auto* watcher = new QFileSystemWatcher({folder}, this);
    connect(watcher, &QFileSystemWatcher::directoryChanged, this, &CSavedSearchWnd::RefillList);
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
    const orv::Result<SavedSearch> search = LoadSavedSearch(name);
    if (!search) {
        MirellMessageBox(window(), Str(21421));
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
    const auto name = AskForName(window(),
        {.title = Str(123032), .label = Str(123035), .action = Str(123036), .refused = QStringLiteral("<>:\"/\\|")});
    if (!name)
        return false;
    if (SavedSearchExists(*name)
        && MirellMessageBox(window(), Str(21420), MessageButtons::YesNo, MessageIcon::Question) != MessageAnswer::Yes)
        return false;
    if (!SaveUnder(*name))
        return false;
    RefillList();
    SelectName(*name);
    const SavedSearchUT news(SavedSearchUT::Action::SavedAs, *name);
    m_browser.Notify(&news);
    return true;
}

bool CSavedSearchWnd::SaveUnder(const QString& name)
{
    const bool saved = SaveSavedSearch(name, m_getCurrent()).has_value();
    if (!saved)
        MirellMessageBox(window(), Str(21422));
    return saved;
}

void CSavedSearchWnd::Delete()
{
    const QString name = GetName();
    if (MirellMessageBox(window(), Str(21419), MessageButtons::YesNo, MessageIcon::Question) != MessageAnswer::Yes)
        return;
    if (const auto deleted = DeleteSavedSearch(name); !deleted) {
        MirellMessageBox(window(), Str(123037).arg(name));
        return;
    }
    const SavedSearchUT news(SavedSearchUT::Action::Deleted, name);
    m_browser.Notify(&news); // the pane fills the list again
}
