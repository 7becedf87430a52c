#include "Products/Mirell/SelectItems/CChosenItems.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/SelectItems/CItemPreview.h"

#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>
#include <QToolButton>
#include <QVBoxLayout>

using orv::Str;

CChosenItems::CChosenItems(IBrowser& browser, CSelectItemsFileList::Role role)
    : m_list(std::make_unique<CSelectItemsFileList>(browser, role, this))
    , m_buttons(new QHBoxLayout)
    , m_count(Heading({}))
    , m_remove(PushButton(Str(268008, "Remove")))
    , m_up(IconButton(QStringLiteral("arrow-left"), Str(268009, "Move forward (Alt+Left)")))
    , m_down(IconButton(QStringLiteral("arrow-right"), Str(268010, "Move back (Alt+Right)")))
    , m_preview(TextButton(QStringLiteral("eye"), Str(268005, "Look at it")))
{
    CAdvancedFileListCtrl* const list = m_list->GetListCtrl();
    list->setAccessibleName(Str(268006, "Chosen pictures"));
    list->installEventFilter(this);
    const auto onKey = [list](const QKeySequence& key, const std::function<void()>& run) {
        connect(new QShortcut(key, list, nullptr, nullptr, Qt::WidgetWithChildrenShortcut), &QShortcut::activated, list,
            run);
    };
    connect(m_remove, &QPushButton::clicked, m_list.get(), &CSelectItemsFileList::RemoveSelected);
    onKey(QKeySequence::Delete, [this] { m_list->RemoveSelected(); });
    for (const int direction : {-1, 1}) {
        connect(direction < 0 ? m_up : m_down, &QToolButton::clicked, this, [=, this] { Step(direction); });
        onKey(Qt::ALT | (direction < 0 ? Qt::Key_Left : Qt::Key_Right), [=, this] { Step(direction); });
    }
    auto* const all = TextButton(QStringLiteral("check2-all"), Str(268004, "Select all"));
    connect(all, &QToolButton::clicked, list, &GroupingListView::SelectAll);
    connect(m_preview, &QToolButton::clicked, this, [this] { CItemPreview::Open(*m_list, window()); });

    m_buttons->setSpacing(8);
    for (QWidget* const button : std::initializer_list<QWidget*>{m_remove, m_up, m_down, all, m_preview})
        m_buttons->addWidget(button);
    m_buttons->addStretch();
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(Look::RowGap);
    column->addWidget(m_count);
    column->addWidget(list, 1);
    column->addLayout(m_buttons);

    connect(m_list.get(), &IFileList::SelectionChanged, this, &CChosenItems::UpdateButtons);
    connect(m_list.get(), &IFileList::FocusedEntryChanged, this, &CChosenItems::UpdateButtons);
    connect(m_list.get(), &CSelectItemsFileList::EntriesChanged, this, &CChosenItems::UpdateButtons);
    UpdateButtons();
}

CChosenItems::~CChosenItems()
{
    delete m_list->GetListCtrl(); // before the controller that it asks
}

// Nothing is opened here: Enter belongs to the dialog.
bool CChosenItems::eventFilter(QObject* list, QEvent* event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key != Qt::Key_Return && key != Qt::Key_Enter)
        return QWidget::eventFilter(list, event);
    event->ignore();
    return true;
}

void CChosenItems::UpdateButtons()
{
    const int chosen = m_list->GetItemCount();
    const std::vector<int> rows = m_list->GetListCtrl()->GetSelectedRows();
    m_count->setText(chosen == 0 ? Str(268006, "Chosen pictures")
                                 : Str(268011, "Chosen pictures (%1)").arg(QLocale().toString(chosen)));
    m_remove->setEnabled(!rows.empty());
    m_up->setEnabled(!rows.empty() && rows.front() > 0);
    m_down->setEnabled(!rows.empty() && rows.back() < chosen - 1);
    const DirEntryRefCountPtr focused = m_list->GetFocusedItem();
    m_preview->setEnabled(focused && !focused->IsVideo());
    Q_EMIT Changed();
}

void CChosenItems::Step(int direction)
{
    const std::vector<int> rows = m_list->GetListCtrl()->GetSelectedRows();
    if (rows.empty())
        return;
    m_list->MoveSelectionTo(
        direction < 0 ? std::max(rows.front() - 1, 0) : std::min(rows.back() + 2, m_list->GetItemCount()));
}
