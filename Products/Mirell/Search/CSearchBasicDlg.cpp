#include "Products/Mirell/Search/CSearchBasicDlg.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Search/CategoryPaths.h"
#include "Products/Mirell/Search/CMultiSelectionDlg.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QLabel>
#include <QListWidget>
#include <QToolButton>
#include <QVBoxLayout>

using orv::Str;

CSearchBasicDlg::CSearchBasicDlg(IBrowser& browser, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
{
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(6);
    QToolButton* take = TextButton(QStringLiteral("arrow-down-left"), Str(1326));
    all->addWidget(take, 0, Qt::AlignLeft);
    m_categories = AddList(
        1218, QStringLiteral("tag"), [this] { ChooseCategories(); }, m_withSubcategories, 1220);
    m_folders = AddList(
        123025, QStringLiteral("folder"), [this] { ChooseFolder(); }, m_withSubfolders, 1219);
    connect(take, &QToolButton::clicked, this, [this] {
        TakeFromWindow();
        Q_EMIT Changed();
    });
}

CSearchBasicDlg::~CSearchBasicDlg()
{
    m_port.Close();
    m_threads.QuitAll(true);
}

QListWidget* CSearchBasicDlg::AddList(
    int title, const QString& icon, const std::function<void()>& choose, QCheckBox*& below, int belowText)
{
    auto* list = new QListWidget;
    list->setFixedHeight(84);
    list->setAccessibleName(Str(title));
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setProperty("icon", icon);
    QToolButton* add = IconButton(QStringLiteral("plus"), Str(123026), 22, 12);
    QToolButton* remove = IconButton(QStringLiteral("dash"), Str(123027), 22, 12);
    remove->setEnabled(false);
    auto* head = new QHBoxLayout;
    head->addWidget(new QLabel(Str(title)), 1);
    head->addWidget(add);
    head->addWidget(remove);
    below = new QCheckBox(Str(belowText));
    auto* all = static_cast<QVBoxLayout*>(layout());
    all->addLayout(head);
    all->addWidget(list);
    all->addWidget(below);

    connect(add, &QToolButton::clicked, this, choose);
    connect(below, &QCheckBox::toggled, this, &CSearchBasicDlg::Changed);
    connect(
        list, &QListWidget::itemSelectionChanged, this, [=] { remove->setEnabled(!list->selectedItems().isEmpty()); });
    connect(remove, &QToolButton::clicked, this, [this, list] {
        qDeleteAll(list->selectedItems());
        Q_EMIT Changed();
    });
    return list;
}

// The last name is what people know; the whole path stands in the tip.
void CSearchBasicDlg::AddTo(QListWidget* list, const QStringList& paths)
{
    for (const QString& path : paths) {
        bool isThere = path.isEmpty();
        for (int i = 0; i < list->count(); ++i)
            isThere |= list->item(i)->toolTip() == path;
        if (isThere)
            continue;
        const QChar slash = list == m_folders ? u'/' : u'\\';
        auto* item = new QListWidgetItem(ThemeIcon(list->property("icon").toString()), path.section(slash, -1), list);
        item->setToolTip(path);
    }
}

void CSearchBasicDlg::ChooseCategories()
{
    CDataManager* const data = m_browser.GetDataManager();
    m_threads.Start(QStringLiteral("Read categories"), [this, port = m_port, data](auto&) {
        CCategoryHelper* const helper = data->GetCategoryHelper();
        const QStringList paths = helper ? CategoryPaths(helper->GetCategoryTrees()).GetPaths() : QStringList();
        port.Post([this, paths] {
            CMultiSelectionDlg dialog(window(), Str(1218));
            for (const QString& path : paths)
                dialog.AddItem(0, path);
            if (dialog.exec() != QDialog::Accepted)
                return;
            AddTo(m_categories, dialog.GetChosenNames());
            Q_EMIT Changed();
        });
    });
}

void CSearchBasicDlg::ChooseFolder()
{
    const DirEntryRefCountPtr shown = m_browser.GetSingleFolder();
    const QString folder
        = QFileDialog::getExistingDirectory(window(), Str(123025), shown ? shown->GetPath() : QString());
    if (folder.isEmpty())
        return;
    AddTo(m_folders, {folder});
    Q_EMIT Changed();
}

void CSearchBasicDlg::TakeFromWindow()
{
    const CHistoryItem& shown = m_browser.GetViewFilter()->GetState();
    m_folders->clear();
    m_categories->clear();
    for (const auto& folder : shown.folders)
        AddTo(m_folders, {folder->GetPath()});
    if (shown.catalog.categories.empty())
        return;
    m_threads.Start(QStringLiteral("Read categories"),
        [this, port = m_port, data = m_browser.GetDataManager(), categories = shown.catalog.categories](auto&) {
            CCategoryHelper* const helper = data->GetCategoryHelper();
            if (!helper)
                return;
            const CategoryPaths paths(helper->GetCategoryTrees());
            QStringList chosen;
            for (const CatalogItem& category : categories)
                chosen.append(paths.FindPath(category.id));
            port.Post([this, chosen] { AddTo(m_categories, chosen); });
        });
}

void CSearchBasicDlg::WriteTo(SavedSearch& search) const
{
    const auto paths = [](const QListWidget* list) {
        QStringList result;
        for (int i = 0; i < list->count(); ++i)
            result.append(list->item(i)->toolTip());
        return result;
    };
    search.categories = paths(m_categories);
    search.folders = paths(m_folders);
    search.withSubcategories = m_withSubcategories->isChecked();
    search.withSubfolders = m_withSubfolders->isChecked();
}

void CSearchBasicDlg::ReadFrom(const SavedSearch& search)
{
    m_categories->clear();
    m_folders->clear();
    AddTo(m_categories, search.categories);
    AddTo(m_folders, search.folders);
    m_withSubcategories->setChecked(search.withSubcategories);
    m_withSubfolders->setChecked(search.withSubfolders);
}
