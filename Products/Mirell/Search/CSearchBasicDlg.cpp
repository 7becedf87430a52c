#include "Products/Mirell/Search/CSearchBasicDlg.h"

#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Controls/CChip.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SearchRules/CategoryPaths.h"
#include "Products/Mirell/SearchRules/CSearchRuleRow.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/CCategoryTreeChooserDlg.h"
#include "Products/Mirell/Trees/CFolderTreeChooserDlg.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QCheckBox>
#include <QLabel>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

// The last name is what people know; the whole path stands in the tip.
void CSearchBasicDlg::Places::Set(const QStringList& these)
{
    paths = these;
    paths.removeAll(QString());
    paths.removeDuplicates();
    names.clear();
    std::vector<CChipList::Item> items;
    for (const QString& path : paths) {
        const QString whole = orv::ToDisplayName(path), name = whole.section(separator, -1);
        names.append(name.isEmpty() ? whole : name);
        items.push_back({names.last(), whole});
    }
    chips->SetItems(items);
}

CSearchBasicDlg::CSearchBasicDlg(IBrowser& browser, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
{
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(8);
    AddList(m_folders, TextId(123025, "Folders"), TextId(123026, "Add a folder"), &CSearchBasicDlg::ChooseFolder);
    m_withSubfolders = AddCheck(TextId(1219, "Include subfolders"));
    m_catalogOnly = AddCheck(TextId(1490, "Search the catalog only"));
    m_catalogOnly->setToolTip(Str(123029, "Faster, but files that are new in these"));
    all->addSpacing(Look::Step);
    AddList(
        m_categories, TextId(1218, "Categories"), TextId(123028, "Add a category"), &CSearchBasicDlg::ChooseCategory);
    m_withSubcategories = AddCheck(TextId(1220, "Include subcategories"));
    QToolButton* take = TextButton(u"arrow-down-left"_s, Str(123043, "Use what is selected"));
    take->setToolTip(Str(1326, "Use the selected folders and categories"));
    all->addWidget(take, 0, Qt::AlignLeft);
    connect(take, &QToolButton::clicked, this, &CSearchBasicDlg::TakeSelectedClicked);
}

CSearchBasicDlg::~CSearchBasicDlg()
{
    m_port.Close();
    m_threads.QuitAll(true);
}

void CSearchBasicDlg::AddList(Places& places, int title, int addText, void (CSearchBasicDlg::*choose)())
{
    QToolButton* add = IconButton(u"plus-lg"_s, Str(addText), Look::RowHeight, 12);
    places.chips = new CChipList(add);
    auto* label = new QLabel(Str(title));
    FixTextWidth(label, SearchLabelWidth);
    label->setFixedHeight(Look::RowHeight);
    auto* row = new QHBoxLayout;
    row->setSpacing(0);
    row->addWidget(label, 0, Qt::AlignTop);
    row->addWidget(places.chips, 1);
    static_cast<QVBoxLayout*>(layout())->addLayout(row);
    connect(add, &QToolButton::clicked, this, choose);
    connect(places.chips, &CChipList::RemoveClicked, this, [&places](int index) {
        places.paths.removeAt(index);
        places.Set(places.paths);
    });
}

QCheckBox* CSearchBasicDlg::AddCheck(int text)
{
    auto* box = new QCheckBox(Str(text));
    layout()->addWidget(box);
    return box;
}

void CSearchBasicDlg::Add(Places& places, const QString& path)
{
    if (places.paths.contains(path))
        MirellMessageBox(
            window(), Str(1236, "This is already in the list."), MessageButtons::Ok, MessageIcon::Information);
    else
        places.Set(places.paths + QStringList(path));
}

void CSearchBasicDlg::ChooseCategory()
{
    m_threads.Start(u"Read categories"_s, [this, port = m_port, data = m_browser.GetDataManager()](auto&) {
        port.Post([this, categories = ReadBranches(*data, CatalogKind::Category)] {
            CCategoryTreeChooserDlg dialog(window(), Str(123028, "Add a category"), Str(125002, "Choose"), categories);
            if (dialog.exec() == QDialog::Accepted)
                Add(m_categories, GetCategoryPath(categories, dialog.GetItem().id));
        });
    });
}

void CSearchBasicDlg::ChooseFolder()
{
    CFolderTreeChooserDlg dialog(m_browser, Str(123026, "Add a folder"));
    if (dialog.exec() != QDialog::Accepted)
        return;
    m_threads.Start(u"Look at a folder"_s, [this, port = m_port, chosen = dialog.GetFolder()](auto&) {
        const DirEntryRefCountPtr folder = chosen->IsLink() ? chosen->GetLinkTarget() : chosen;
        if (folder)
            port.Post([this, folder, isExcluded = folder->IsExcluded()] {
                if (isExcluded)
                    MirellMessageBox(window(), Str(1482, "This drive is excluded from the catalog."),
                        MessageButtons::Ok, MessageIcon::Information);
                else
                    Add(m_folders, folder->GetPath());
            });
    });
}

bool CSearchBasicDlg::FillFromBrowser()
{
    const CHistoryItem& shown = m_browser.GetViewFilter()->GetState();
    const CDirRefTable selected
        = m_browser.GetEntries(EntrySource::Selection).Filter([](const IDirEntry& entry) { return entry.IsFolder(); });
    QStringList folders;
    for (const auto& folder : selected.IsEmpty() ? shown.folders : selected)
        if (!CPrivateFolderRoot::IsPrivate(*folder)) // the catalog knows none of it, and its name would stay here
            folders.append(folder->GetPath());
    m_folders.Set(folders);
    m_categories.Set({});
    if (!selected.IsEmpty() || shown.catalog.categories.empty())
        return !folders.isEmpty();
    m_threads.Start(u"Read categories"_s,
        [this, port = m_port, data = m_browser.GetDataManager(), chosen = shown.catalog.categories](auto&) {
            const CatalogBranches categories = ReadBranches(*data, CatalogKind::Category);
            QStringList paths;
            for (const CatalogItem& category : chosen)
                paths.append(GetCategoryPath(categories, category.id));
            port.Post([this, paths] { m_categories.Set(paths); });
        });
    return true;
}

void CSearchBasicDlg::WriteTo(SavedSearch& search) const
{
    search.categories = m_categories.paths;
    search.folders = m_folders.paths;
    search.withSubcategories = m_withSubcategories->isChecked();
    search.withSubfolders = m_withSubfolders->isChecked();
    search.catalogOnly = m_catalogOnly->isChecked();
}

void CSearchBasicDlg::ReadFrom(const SavedSearch& search)
{
    m_categories.Set(search.categories);
    m_folders.Set(search.folders);
    m_withSubcategories->setChecked(search.withSubcategories);
    m_withSubfolders->setChecked(search.withSubfolders);
    m_catalogOnly->setChecked(search.catalogOnly);
}
