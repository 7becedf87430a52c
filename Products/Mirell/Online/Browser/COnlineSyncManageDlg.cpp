#include "Products/Mirell/Online/Browser/COnlineSyncManageDlg.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Browser/SyncCommands.h"
#include "Products/Mirell/Online/Frame/UploadTypes.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"

#include <QHBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>

using namespace Qt::StringLiterals;
using orv::Str;

COnlineSyncManageDlg::COnlineSyncManageDlg(QWidget* owner, COnlineModel& model)
    : CMirellDialog(owner, Str(323, "Manage synchronised folders"), 720)
    , m_model(model)
    , m_pairs(new QTreeWidget)
    , m_facts(Note({}))
    , m_edit(PushButton(Str(295617, "&Change…")))
    , m_remove(PushButton(Str(295618, "&Remove…")))
    , m_synchronise(PushButton(Str(295619, "&Synchronise now")))
{
    setObjectName(u"OnlineSyncPairs"_s);
    m_pairs->setHeaderLabels({Str(22312, "Local folder"), Str(22313, "Online folder")});
    m_pairs->setRootIsDecorated(false);
    m_pairs->setTextElideMode(Qt::ElideMiddle);
    m_pairs->setMinimumHeight(220);
    m_pairs->header()->setStretchLastSection(true);
    m_pairs->header()->resizeSection(0, 400);
    m_facts->setMinimumHeight(2 * m_facts->fontMetrics().lineSpacing());
    QPushButton* const add = PushButton(Str(295620, "&Add…"));
    auto* const buttons = new QHBoxLayout;
    for (QPushButton* const button : {add, m_edit, m_remove, m_synchronise})
        buttons->addWidget(button);
    buttons->addStretch();
    Body()->addWidget(m_pairs, 1);
    Body()->addWidget(m_facts);
    Body()->addLayout(buttons);
    QPushButton* const close = PushButton(Str(59006, "Close"), ButtonKind::Default);
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
    SetButtons({nullptr, close});

    connect(add, &QPushButton::clicked, this, [this] { Edit(0); });
    connect(m_edit, &QPushButton::clicked, this, [this] { Edit(GetSelectedPair()); });
    connect(m_pairs, &QTreeWidget::itemDoubleClicked, this, [this] { Edit(GetSelectedPair()); });
    connect(m_remove, &QPushButton::clicked, this, [this] { RemoveSyncPair(this, m_model, GetSelectedPair()); });
    connect(m_synchronise, &QPushButton::clicked, this, [this] {
        const int id = GetSelectedPair();
        if (!m_model.GetSyncList().Get(id).mirrors // else it also deletes
            || MirellMessageBox(this, Str(321, "Synchronise this folder now?"), MessageButtons::OkCancel,
                   MessageIcon::Question, {.action = Str(315, "Synchronise"), .title = Str(240, "Online storage")})
                == MessageAnswer::Ok)
            SynchronizePair(this, m_model, id);
        ShowSelectedPair();
    });
    connect(m_pairs, &QTreeWidget::itemSelectionChanged, this, &COnlineSyncManageDlg::ShowSelectedPair);
    connect(&m_model, &COnlineModel::SyncListChanged, this, &COnlineSyncManageDlg::RefreshPairList);
    connect(&m_model, &COnlineModel::SyncEnded, this, &COnlineSyncManageDlg::ShowSelectedPair);
    RefreshPairList();
}

int COnlineSyncManageDlg::GetSelectedPair() const
{
    const QList<QTreeWidgetItem*> selected = m_pairs->selectedItems();
    return selected.isEmpty() ? 0 : selected[0]->data(0, Qt::UserRole).toInt();
}

void COnlineSyncManageDlg::Edit(int id)
{
    const std::vector<int> before = m_model.GetSyncList().GetIds();
    if (!EditOrAddSyncPair(this, m_model, id))
        return;
    for (int row = 0; row < m_pairs->topLevelItemCount(); ++row) // a new one is what the next button means
        if (QTreeWidgetItem* const pair = m_pairs->topLevelItem(row);
            std::ranges::count(before, pair->data(0, Qt::UserRole).toInt()) == 0)
            m_pairs->setCurrentItem(pair);
}

void COnlineSyncManageDlg::RefreshPairList()
{
    const int selected = GetSelectedPair();
    m_pairs->clear();
    for (const int id : m_model.GetSyncList().GetIds()) {
        const COnlineSyncFolderRec& pair = m_model.GetSyncList().Get(id);
        auto* const row = new QTreeWidgetItem(m_pairs, {pair.localPath, pair.onlinePath});
        row->setData(0, Qt::UserRole, id);
        row->setToolTip(0, pair.localPath);
        row->setToolTip(1, pair.onlinePath);
        if (id == selected)
            m_pairs->setCurrentItem(row);
    }
    ShowSelectedPair();
}

void COnlineSyncManageDlg::ShowSelectedPair()
{
    const int id = GetSelectedPair();
    for (QPushButton* const button : {m_edit, m_remove})
        button->setEnabled(id != 0);
    m_synchronise->setEnabled(id != 0 && !m_model.IsSyncing());
    if (!id)
        return m_facts->setText(m_pairs->topLevelItemCount() == 0
                ? Str(319, "There are no folders to synchronise. Add a folder first.")
                : QString());
    const COnlineSyncFolderRec& pair = m_model.GetSyncList().Get(id);
    const QDateTime last = QDateTime::fromString(pair.lastSynchronised, u"yyyyMMddHHmmss"_s);
    m_facts->setText(u"%1: %2\n%3"_s.arg(Str(21873, "Upload size"), DescribeUploadType(pair.uploadType),
        last.isValid() ? Str(295621, "Last synchronised: %1").arg(orv::FormatDateTime(last))
                       : Str(295622, "Not synchronised yet")));
}
