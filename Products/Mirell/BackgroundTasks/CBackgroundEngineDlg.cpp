#include "Products/Mirell/BackgroundTasks/CBackgroundEngineDlg.h"

#include "Common/ThemeLib/Controls/EmptyHint.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"

#include <QHeaderView>
#include <QPointer>
#include <QPushButton>
#include <QTimerEvent>
#include <QTreeView>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

CBackgroundTaskList::CBackgroundTaskList(CBackgroundEngine& engine, QObject* parent)
    : QAbstractTableModel(parent)
    , m_engine(engine)
    , m_ids(engine.GetTaskIds(BackgroundTaskType::RipGeneration))
{
    connect(&engine, &CBackgroundEngine::TasksChanged, this, [this] {
        if (!m_gate.isActive())
            m_gate.start(200, this);
    });
}

void CBackgroundTaskList::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_gate.timerId())
        return QAbstractTableModel::timerEvent(event);
    m_gate.stop();
    Refresh();
}

// Row by row, so that the selection stays.
void CBackgroundTaskList::Refresh()
{
    const std::vector<int> now = m_engine.GetTaskIds(BackgroundTaskType::RipGeneration);
    for (int row = rowCount() - 1; row >= 0;) {
        int first = row;
        const auto isGone = [&](int each) { return !std::ranges::binary_search(now, m_ids[size_t(each)]); };
        if (!isGone(row)) {
            --row;
            continue;
        }
        while (first > 0 && isGone(first - 1))
            --first;
        beginRemoveRows({}, first, row);
        m_ids.erase(m_ids.begin() + first, m_ids.begin() + row + 1);
        endRemoveRows();
        row = first - 1;
    }
    if (now.size() > m_ids.size()) { // new ones come last
        beginInsertRows({}, rowCount(), int(now.size()) - 1);
        m_ids = now;
        endInsertRows();
    }
    if (!m_ids.empty())
        Q_EMIT dataChanged(index(0, 0), index(rowCount() - 1, 2));
    Q_EMIT Refreshed();
}

int CBackgroundTaskList::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(m_ids.size());
}

QVariant CBackgroundTaskList::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return {};
    return section == 0 ? Str(4800, "Task") : section == 1 ? Str(4801, "Status") : Str(4802, "Progress");
}

QVariant CBackgroundTaskList::data(const QModelIndex& index, int role) const
{
    const auto task
        = role == Qt::DisplayRole || role == Qt::ToolTipRole ? m_engine.GetTaskInfo(GetId(index.row())) : std::nullopt;
    if (!task)
        return {};
    if (role == Qt::ToolTipRole)
        return task->error;
    switch (index.column()) {
    case 0:
        return task->description;
    case 1:
        return Str(task->status == BackgroundTaskStatus::Waiting ? orv::TextId(4694, "Waiting")
                : task->status == BackgroundTaskStatus::Running  ? orv::TextId(4695, "Running")
                : task->status == BackgroundTaskStatus::Paused   ? orv::TextId(4696, "Paused")
                                                                 : orv::TextId(4701, "Failed"));
    default:
        return u"%1%"_s.arg(task->percent);
    }
}

void CBackgroundEngineDlg::Open(QWidget* owner, CBackgroundEngine& engine)
{
    static QPointer<CBackgroundEngineDlg> s_open;
    if (!s_open)
        s_open = new CBackgroundEngineDlg(owner, engine);
    s_open->show();
    s_open->raise();
    s_open->activateWindow();
}

CBackgroundEngineDlg::CBackgroundEngineDlg(QWidget* owner, CBackgroundEngine& engine)
    : CMirellDialog(owner, Str(264080, "Background tasks"), 620)
    , m_engine(engine)
    , m_tasks(new CBackgroundTaskList(engine, this))
    , m_list(new QTreeView)
    , m_cancel(PushButton(Str(17421, "Cancel")))
    , m_cancelAll(PushButton(Str(264081, "Cancel all")))
{
    setAttribute(Qt::WA_DeleteOnClose);
    m_list->setAccessibleName(windowTitle());
    m_list->setModel(m_tasks);
    m_list->setRootIsDecorated(false);
    m_list->setUniformRowHeights(true);
    m_list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    m_list->setMinimumHeight(260);
    m_list->header()->setStretchLastSection(false);
    m_list->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    ShowWhenEmpty(*m_list, Str(264085, "There are no tasks now."));
    Body()->addWidget(m_list, 1);

    QPushButton* close = PushButton(Str(59006, "Close"), ButtonKind::Default);
    SetButtons({m_cancel, m_cancelAll, nullptr, close});
    connect(close, &QPushButton::clicked, this, &QDialog::close);
    connect(m_cancel, &QPushButton::clicked, this, &CBackgroundEngineDlg::CancelSelected);
    connect(m_cancelAll, &QPushButton::clicked, &engine, &CBackgroundEngine::CancelAllTasks);
    connect(m_tasks, &CBackgroundTaskList::Refreshed, this, &CBackgroundEngineDlg::UpdateButtons);
    connect(
        m_list->selectionModel(), &QItemSelectionModel::selectionChanged, this, &CBackgroundEngineDlg::UpdateButtons);
    connect(&engine, &QObject::destroyed, this, [this] { delete this; });
    UpdateButtons();
}

void CBackgroundEngineDlg::CancelSelected()
{
    for (const QModelIndex& row : m_list->selectionModel()->selectedRows())
        m_engine.CancelTask(m_tasks->GetId(row.row()));
    m_list->setFocus();
}

void CBackgroundEngineDlg::UpdateButtons()
{
    const QModelIndexList rows = m_list->selectionModel()->selectedRows();
    m_cancel->setEnabled(!rows.isEmpty() && std::ranges::all_of(rows, [this](const QModelIndex& row) {
        const auto task = m_engine.GetTaskInfo(m_tasks->GetId(row.row()));
        return task && task->canCancel;
    }));
    m_cancelAll->setEnabled(m_tasks->rowCount() > 0);
}
