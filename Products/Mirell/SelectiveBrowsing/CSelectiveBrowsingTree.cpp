#include "Products/Mirell/SelectiveBrowsing/CSelectiveBrowsingTree.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"
#include "Products/Mirell/SelectiveBrowsing/Commands.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Trees/CBaseCategoryTree.h"
#include "Products/Mirell/ViewFilter/BrowseRequest.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QMenu>
#include <QStandardItemModel>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr int PartRole = TreeKeyRole + 1;  // the first one that the row stands for
constexpr int PartsRole = TreeKeyRole + 2; // of a section: bits of CHistoryItem::parts

constexpr struct {
    int parts, text, tip;
} s_sections[] = {
    {static_cast<int>(ViewFilterMode::Folders), TextId(984, "Folders"), 16},
    {static_cast<int>(ViewFilterMode::Catalog) | static_cast<int>(ViewFilterMode::Collections), TextId(985, "Catalog"),
        17},
    {static_cast<int>(ViewFilterMode::Calendar), TextId(986, "Calendar"), 18},
};

// What one of a kind, and several of it, do to the list.
constexpr struct {
    CatalogKind kind;
    int one, several;
} s_tips[] = {
    {CatalogKind::Category, TextId(20, "Shows the files in this category"), TextId(23, "Shows files in these")},
    {CatalogKind::Keyword, TextId(22619, "Shows the files with"), TextId(22620, "Shows files with these")},
    {CatalogKind::Rating, TextId(21, "Shows the files with"), TextId(24, "Shows files with these")},
    {CatalogKind::Label, TextId(2999, "Shows the files with"), TextId(3000, "Shows files with these")},
    {CatalogKind::Person, TextId(31161, "Shows the pictures"), TextId(31162, "Shows pictures")},
    {CatalogKind::Field, TextId(175, "Shows the files with"), TextId(174, "Shows files with these")},
};

QString GetTip(const FilterPart& part, bool ofSeveral)
{
    if (part.of == ViewFilterMode::Folders)
        return ofSeveral ? Str(16, "Shows files from these folders")
                         : part.alone.folders[0]->GetDisplayPath() + u'\n' + Str(19, "Shows the files in");
    if (part.of == ViewFilterMode::Calendar)
        return ofSeveral ? Str(18, "Shows files with these dates") : Str(22, "Shows the files with these dates");
    const auto tip = std::ranges::find(s_tips, part.item.kind, &std::remove_cvref_t<decltype(s_tips[0])>::kind);
    return tip == std::end(s_tips) ? QString() : Str(ofSeveral ? tip->several : tip->one);
}

QStandardItem* MakeRow(const QString& text, const QString& tip, int part)
{
    auto* const row = new QStandardItem(text);
    row->setToolTip(tip);
    row->setData(part, PartRole);
    row->setEditable(false);
    return row;
}

} // namespace

CSelectiveBrowsingTree::CSelectiveBrowsingTree(IManageHost& host, QWidget* parent)
    : CBaseTreeCtrl(parent)
    , m_host(host)
    , m_model(new QStandardItemModel(this))
{
    setModel(m_model);
    setSelectionMode(SingleSelection);
    setDragDropMode(NoDragDrop);
    setAccessibleName(Str(122207, "What is combined"));
    TakeCommands();
    connect(this, &QTreeView::clicked, this, &CSelectiveBrowsingTree::SelectFiles);
    connect(this, &QTreeView::activated, this, &CSelectiveBrowsingTree::SelectFiles);
    connect(m_model, &QStandardItemModel::itemChanged, this, [this](const QStandardItem* section) {
        m_host.GetViewFilter()->SetCounting(section->data(PartsRole).toInt(), section->checkState() == Qt::Checked);
    });
    connect(host.GetViewFilter(), &CViewFilter::StateChanged, this, &CSelectiveBrowsingTree::ShowSelection,
        Qt::QueuedConnection); // it may follow from a click on one of the rows
    ShowSelection();
}

void CSelectiveBrowsingTree::ShowSelection()
{
    const CHistoryItem& state = m_host.GetViewFilter()->GetState();
    m_parts = state.IsCombined() ? SplitFilter(state, *m_host.GetOptions()) : std::vector<FilterPart>();
    const int row = currentIndex().parent().isValid() ? -1 : currentIndex().row();
    m_model->clear();
    for (const auto& [parts, text, tip] : s_sections) {
        const bool counts = (state.parts & parts) != 0;
        const QString name = counts ? Str(text) : u"%1 %2"_s.arg(Str(text), Str(810, "(not in use)"));
        auto* const section = MakeRow(name, Str(tip), -1);
        section->setData(parts, PartsRole);
        section->setData(Look::Strong(), Qt::FontRole);
        section->setCheckable(true);
        section->setCheckState(counts ? Qt::Checked : Qt::Unchecked);
        AddParts(*section, parts);
        m_model->appendRow(section);
    }
    expandAll();
    setCurrentIndex(m_model->index(row, 0));
}

// Several of a kind stand below a row that says whether files must fit all of them.
void CSelectiveBrowsingTree::AddParts(QStandardItem& section, int parts)
{
    const bool showsIcons = m_host.GetOptions()->Get<orv::CCategoryTreeOptions>()->categoryShowIcons;
    QStandardItem* above = nullptr;
    for (int i = 0; i < std::ssize(m_parts); ++i) {
        const FilterPart& part = m_parts[static_cast<size_t>(i)];
        if (!(static_cast<int>(part.of) & parts))
            continue;
        const auto isAlike = [&](const FilterPart& other) { return other.kind == part.kind; };
        const auto alike = std::ranges::count_if(m_parts, isAlike);
        if (alike > 1 && std::ranges::find_if(m_parts, isAlike) - m_parts.begin() == i) {
            above
                = MakeRow(DescribeSeveral(part, static_cast<int>(alike), *m_host.GetOptions()), GetTip(part, true), i);
            section.appendRow(above);
        }
        QStandardItem* const row = MakeRow(part.text, GetTip(part, false), i);
        if (part.of == ViewFilterMode::Folders)
            row->setIcon(ThemeIcon(u"folder"_s));
        else if (part.of == ViewFilterMode::Calendar)
            row->setIcon(ThemeIcon(u"calendar-range"_s));
        else if (showsIcons)
            row->setIcon(CBaseCategoryTree::IconOf(part.item));
        row->setEnabled(part.counts);
        (alike > 1 ? above : &section)->appendRow(row);
    }
}

const FilterPart* CSelectiveBrowsingTree::GetPart(const QModelIndex& row) const
{
    const int part = row.isValid() ? row.data(PartRole).toInt() : -1;
    return part >= 0 && part < std::ssize(m_parts) ? &m_parts[static_cast<size_t>(part)] : nullptr;
}

// The catalog is asked for what the window would show with this one alone of its kind: never more than a listing.
void CSelectiveBrowsingTree::SelectFiles(const QModelIndex& row)
{
    const FilterPart* const part = GetPart(row);
    CFileListController& list = m_host.GetFileList();
    if (!part || m_model->hasChildren(row))
        return;
    const CBrowseParam param = MakeBrowseParam(part->alone, {}, *m_host.GetOptions());
    if (!param.entries.IsEmpty())
        return list.SelectItemsInFolder(param.entries[0]);
    CModeFrameWnd& frame = *m_host.GetFrameWnd();
    frame.Workers().Start(u"Select what fits"_s,
        [&list, port = frame.Port(), query = param.query, searches = part->alone.catalog.savedSearches,
            &data = *m_host.GetDataManager()](auto& quit) mutable {
            for (const QString& name : searches)
                if (const auto search = LoadSavedSearch(name, data.GetMetadataHandler()))
                    query.singleSearches.push_back(MakeCatalogQuery(*search, data));
            CDirRefTable found;
            const CatalogResult result = RunCatalogQuery(data, query, {}, [&](const CDirRefTable& entries) {
                found.AppendTable(entries);
                return !quit.IsQuitRequested();
            });
            if (result == CatalogResult::Done)
                port.Post([&list, found] { list.SelectEntries(found); });
        });
}

void CSelectiveBrowsingTree::Remove(const QModelIndex& row)
{
    CHistoryItem rest = m_host.GetViewFilter()->GetState();
    if (const FilterPart* const part = GetPart(row)) {
        rest = part->without;
        if (m_model->hasChildren(row)) // all of them
            for (const FilterPart& only : SplitFilter(part->alone, *m_host.GetOptions()))
                if (only.kind == part->kind)
                    rest = only.without;
    } else {
        rest.Forget(row.data(PartsRole).toInt());
    }
    m_host.OnHistoryInvoked(rest);
}

void CSelectiveBrowsingTree::TakeCommands()
{
    const auto canRemove = [this](CmdUI& ui) {
        ui.text = Str(122208, "Remove from the selection");
        ui.enabled = GetPart(GetTargetIndex()) || m_model->hasChildren(GetTargetIndex());
    };
    for (const int command : {Cmd::RemoveFromSelection, Cmd::Delete})
        On(
            command, [this] { Remove(GetTargetIndex()); }, canRemove);
    const auto section = [this] {
        QModelIndex row = GetTargetIndex();
        while (row.parent().isValid())
            row = row.parent();
        return m_model->itemFromIndex(row);
    };
    On(
        Cmd::UseSelection,
        [section] { section()->setCheckState(section()->checkState() == Qt::Checked ? Qt::Unchecked : Qt::Checked); },
        [section](CmdUI& ui) {
            ui.enabled = section() != nullptr;
            ui.checkable = true;
            ui.checked = section() && section()->checkState() == Qt::Checked;
        });
}

void CSelectiveBrowsingTree::ShowContextMenu(QPoint globalPosition)
{
    QMenu* const menu = m_host.GetFrameWnd()->Actions().MakeMenu(u"OnBrowsedPart"_s, this);
    menu->exec(globalPosition);
    menu->deleteLater();
}
