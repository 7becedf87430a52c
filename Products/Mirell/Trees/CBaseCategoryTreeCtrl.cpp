#include "Products/Mirell/Trees/CBaseCategoryTreeCtrl.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CCatalogRowDelegate.h"
#include "Products/Mirell/Trees/CPictureCounts.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QDragEnterEvent>
#include <QMenu>
#include <QMimeData>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

CBaseCategoryTreeCtrl::CBaseCategoryTreeCtrl(
    IBrowser& browser, CBaseCategoryTree* tree, CBaseCategoryTree::Reader read, QWidget* parent)
    : CBaseTreeCtrl(parent)
    , m_browser(browser)
    , m_tree(tree)
    , m_read(read)
{
    tree->setParent(this);
    setModel(tree);
    auto* counts = new CPictureCounts(browser, this);
    m_rows = new CCatalogRowDelegate(*tree, *counts, *browser.GetFrameWnd(), this);
    setItemDelegate(m_rows);
    CBaseCategoryTreeCtrl::ApplyOptions();
    connect(counts, &CPictureCounts::Changed, viewport(), qOverload<>(&QWidget::update));
    TakeItemCommands();
    TakeClipboardCommands();
    connect(this, &CBaseTreeCtrl::TargetChanged, &browser.GetFrameWnd()->Actions(), &CommandActions::ScheduleUpdate);
    connect(this, &CBaseTreeCtrl::SelectionChosen, this, [this] { ShowChosen(); });
    connect(browser.GetViewFilter(), &CViewFilter::StateChanged, this, [this] { FollowFilter(); });
    connect(tree, &CBaseCategoryTree::RenameWanted, this, [this](const CatalogTreeItem& item, const QString& name) {
        m_port.Post([=, this] { RenameItem(item, name); }); // when the field has closed: there may be a message
    });
    m_retry.setSingleShot(true);
    m_retry.setInterval(2s);
    connect(&m_retry, &QTimer::timeout, this, &CBaseCategoryTreeCtrl::Refresh);
    Refresh();
}

CBaseCategoryTreeCtrl::~CBaseCategoryTreeCtrl()
{
    m_port.Close();
    m_threads.QuitAll(true); // what was changed last is still written
}

void CBaseCategoryTreeCtrl::ApplyOptions()
{
    const auto options = m_browser.GetOptions()->Get<orv::CCategoryTreeOptions>().Lock();
    m_tree->ShowIcons(options->categoryShowIcons);
    m_rows->ShowAssignButtons(options->categoryShowAssignButtons);
    viewport()->update();
}

void CBaseCategoryTreeCtrl::mousePressEvent(QMouseEvent* event)
{
    const QPoint point = event->position().toPoint();
    const QModelIndex row = indexAt(point);
    if (event->button() != Qt::LeftButton || !m_rows->IsOnAssignButton(row, visualRect(row), point))
        return CBaseTreeCtrl::mousePressEvent(event);
    ChangeAssignment(m_browser, m_tree->GetItem(row), GetSelectedPictures(), Assignment::Toggle);
}

// Reading

void CBaseCategoryTreeCtrl::Refresh()
{
    m_retry.stop();
    m_readsAgain = std::exchange(m_isReading, true);
    if (m_readsAgain)
        return;
    m_threads.Start(
        u"Read catalog tree"_s, [this, port = m_port, read = m_read, data = m_browser.GetDataManager()](auto& quit) {
            const CReadWhileWanted reading(quit.GetStopToken());
            const CCatalogAnswers answers;
            const auto branches = read(*data);
            port.Post([this, branches, isWhole = answers.AreComplete()] {
                m_isReading = false;
                m_tree->Show(branches, isWhole);
                Q_EMIT TargetChanged();
                if (!IsChoosing())
                    FollowFilter();
                if (m_readsAgain)
                    return Refresh();
                if (!isWhole) // another program holds the catalog
                    m_retry.start();
                for (const auto& call : std::exchange(m_whenRead, {}))
                    call();
            });
        });
}

void CBaseCategoryTreeCtrl::WhenRead(std::function<void()> call)
{
    if (m_isReading)
        m_whenRead.push_back(std::move(call));
    else
        call();
}

void CBaseCategoryTreeCtrl::SelectRows(const QModelIndexList& rows)
{
    clearSelection();
    for (const QModelIndex& row : rows) {
        selectionModel()->select(row, QItemSelectionModel::Select);
        scrollTo(row);
    }
    if (!rows.isEmpty() && !rows.contains(currentIndex()))
        selectionModel()->setCurrentIndex(rows.last(), QItemSelectionModel::NoUpdate);
}

void CBaseCategoryTreeCtrl::Reveal(const CatalogTreeItem& item)
{
    const QModelIndex row = m_tree->FindItem(item);
    Q_EMIT AboutToReveal(item.name);
    selectionModel()->setCurrentIndex(row, QItemSelectionModel::NoUpdate);
    scrollTo(row);
}

void CBaseCategoryTreeCtrl::ShowMenu(const char* list, QPoint globalPosition)
{
    QMenu* menu = m_browser.GetFrameWnd()->Actions().MakeMenu(QString::fromLatin1(list), this);
    menu->exec(globalPosition);
    menu->deleteLater();
}

// Changes

void CBaseCategoryTreeCtrl::Change(std::function<bool(CDataManager&)> change, std::function<void()> then)
{
    m_threads.Start(u"Change catalog"_s,
        [this, port = m_port, data = m_browser.GetDataManager(), change = std::move(change), then = std::move(then)](
            auto&) {
            const bool done = change(*data);
            port.Post([this, done, then] {
                Refresh();
                if (!done)
                    MirellMessageBox(this, orv::Str(124005, "The catalog didn't take the change."));
                else if (then)
                    WhenRead(then);
            });
        });
}

void CBaseCategoryTreeCtrl::Create(const CatalogTreeItem& item, int64_t parentId,
    std::function<bool(CDataManager&, const CatalogTreeItem&)> fill, std::function<void(const CatalogTreeItem&)> then)
{
    const auto made = std::make_shared<CatalogTreeItem>(item);
    Change(
        [made, parentId, fill = std::move(fill)](CDataManager& data) {
            if (!CreateCatalogItem(data, *made, parentId))
                return false;
            if (!fill || fill(data, *made))
                return true;
            DeleteCatalogItem(data, *made); // nobody asked for an empty one
            return false;
        },
        [this, made, then = std::move(then)] {
            Reveal(*made);
            if (then)
                then(*made);
        });
}

CDirRefTable CBaseCategoryTreeCtrl::GetSelectedPictures() const
{
    return m_browser.GetEntries(EntrySource::ItemSelection);
}

// Dragging and dropping

void CBaseCategoryTreeCtrl::startDrag(Qt::DropActions actions)
{
    CBaseTreeCtrl::startDrag(actions);
    FollowFilter(); // the press selected what was dragged; the window still shows something else
}

// Only the catalog knows which files it leaves out.
void CBaseCategoryTreeCtrl::dragEnterEvent(QDragEnterEvent* event)
{
    CBaseTreeCtrl::dragEnterEvent(event);
    m_dragsExcluded = false;
    m_threads.Start(u"Look at dragged files"_s,
        [this, port = m_port, data = m_browser.GetDataManager(), paths = GetFilePaths(*event->mimeData()),
            drag = ++m_drags](auto& quit) {
            for (const QString& path : paths) {
                const DirEntryRefCountPtr entry = data->GetEntryForPath(path);
                if (quit.IsQuitRequested() || !entry)
                    return;
                if (entry->IsExcluded()) {
                    port.Post([this, drag] { m_dragsExcluded |= drag == m_drags; });
                    return;
                }
            }
        });
}

// Of several that are selected, the one under the pointer travels.
QMimeData* CBaseCategoryTreeCtrl::MakeMimeData(const QModelIndexList& /*items*/) const
{
    const CatalogTreeItem& item = m_tree->GetItem(currentIndex());
    return item.CanBeDragged() ? MakeCatalogMimeData(item) : nullptr;
}

bool CBaseCategoryTreeCtrl::HoldsOnlyFolders(const QMimeData& data) const
{
    return std::ranges::all_of(GetFilePaths(data), [this](const QString& path) {
        const DirEntryRefCountPtr entry = m_browser.GetDataManager()->GetEntryForPath(path);
        return entry && entry->IsFolder();
    });
}

Qt::DropAction CBaseCategoryTreeCtrl::ChooseDropAction(
    const QMimeData& data, const QModelIndex& target, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const
{
    if (data.hasUrls()) {
        if (m_dragsExcluded && state() == DraggingState)
            return Qt::IgnoreAction;
        const CatalogTreeItem& item = m_tree->GetItem(target);
        const bool takes = item.TakesPictures() || (item.IsSet() && HoldsOnlyFolders(data));
        return takes && possible & Qt::CopyAction ? Qt::CopyAction : Qt::IgnoreAction;
    }
    const bool copies = modifiers & Qt::ControlModifier;
    const auto dragged = GetCatalogItem(data);
    if (!dragged || !CanPlace(*dragged, target, copies ? Transfer::Copy : Transfer::Move))
        return Qt::IgnoreAction;
    return copies ? Qt::CopyAction : Qt::MoveAction;
}

// Pictures are assigned, never moved. An item of the tree goes below the target.
void CBaseCategoryTreeCtrl::Drop(const QMimeData& data, const QModelIndex& target, Qt::DropAction action)
{
    if (data.hasUrls()) {
        GiveToFiles(m_browser, m_tree->GetItem(target), GetFilePaths(data));
        if (m_tree->GetItem(target).IsOwn())
            expand(target); // folders may become new items there
        return;
    }
    m_port.Post([this, item = *GetCatalogItem(data), row = QPersistentModelIndex(target), action] {
        Place(item, row, action == Qt::CopyAction ? Transfer::Copy : Transfer::Move);
    });
}
