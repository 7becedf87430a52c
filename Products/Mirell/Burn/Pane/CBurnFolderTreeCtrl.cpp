#include "Products/Mirell/Burn/Pane/CBurnFolderTreeCtrl.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Burn/Model/CBurnBasket.h"
#include "Products/Mirell/Controls/FileMimeData.h"

#include <QMimeData>
#include <QScopedValueRollback>
#include <QStandardItemModel>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int IdRole = Qt::UserRole + 2;
constexpr auto FolderFormat = "application/x-mirell-burn-folder"_L1;

} // namespace

CBurnFolderTreeCtrl::CBurnFolderTreeCtrl(CBurnBasket& basket, CDataManager& data, QWidget* parent)
    : CBaseTreeCtrl(parent)
    , m_basket(basket)
    , m_data(data)
    , m_model(new QStandardItemModel(this))
{
    setObjectName(u"BurnFolders"_s);
    setAccessibleName(Str(227873, "Folders on the disc"));
    setModel(m_model);
    setEditTriggers(EditKeyPressed);
    ShowFolders();
    connect(&basket, &CBurnBasket::Changed, this, &CBurnFolderTreeCtrl::ShowFolders);
    connect(this, &CBaseTreeCtrl::SelectionChosen, this, [this] {
        m_chosen = currentIndex().data(IdRole).toInt();
        Q_EMIT FolderChosen();
    });
    connect(m_model, &QStandardItemModel::itemChanged, this, [this](QStandardItem* item) {
        if (m_isShowing)
            return;
        const int id = item->data(IdRole).toInt();
        const QString name = item->text();
        QMetaObject::invokeMethod(
            this,
            [this, id, name] { // the field has closed
                const bool isFree = m_basket.Rename(id, name);
                ShowFolders();
                if (!isFree && name != m_basket.GetFolder(id).name)
                    MirellMessageBox(
                        this, Str(227874, "There is something called “%1” already. Choose another name.").arg(name));
            },
            Qt::QueuedConnection);
    });
}

void CBurnFolderTreeCtrl::ShowFolders()
{
    const QScopedValueRollback showing(m_isShowing, true);
    QSet<int> closed;
    const std::function<void(const QModelIndex&)> note = [&](const QModelIndex& index) {
        if (index.isValid() && m_model->hasChildren(index) && !isExpanded(index))
            closed.insert(index.data(IdRole).toInt());
        for (int row = 0; row < m_model->rowCount(index); ++row)
            note(m_model->index(row, 0, index));
    };
    note({});
    m_model->clear();
    const std::function<void(QStandardItem&, const BurnFolder&)> add
        = [&](QStandardItem& parent, const BurnFolder& folder) {
              const bool isDisc = folder.id == 0;
              auto* const item = new QStandardItem(isDisc ? ThemeIcon(u"disc"_s, CheckedIcon::Plain) : FolderIcon(),
                  isDisc ? Str(227875, "Disc") : folder.name);
              item->setData(folder.id, IdRole);
              item->setData(QString::number(folder.id), TreeKeyRole);
              item->setEditable(!isDisc);
              parent.appendRow(item);
              for (const BurnFolder& below : folder.folders)
                  add(*item, below);
          };
    add(*m_model->invisibleRootItem(), m_basket.GetRoot());
    const std::function<void(const QModelIndex&)> open = [&](const QModelIndex& index) {
        if (index.isValid())
            setExpanded(index, !closed.contains(index.data(IdRole).toInt()));
        for (int row = 0; row < m_model->rowCount(index); ++row)
            open(m_model->index(row, 0, index));
    };
    open({});
    m_chosen = m_basket.GetFolder(m_chosen).id;
    setCurrentIndex(Find(m_chosen));
}

QModelIndex CBurnFolderTreeCtrl::Find(int id) const
{
    const QModelIndexList found
        = m_model->match(m_model->index(0, 0), IdRole, id, 1, Qt::MatchExactly | Qt::MatchRecursive);
    return found.isEmpty() ? QModelIndex() : found.front();
}

int CBurnFolderTreeCtrl::GetFolder() const
{
    return m_basket.GetFolder(m_chosen).id;
}

void CBurnFolderTreeCtrl::ChooseFolder(int id)
{
    m_chosen = id;
    setCurrentIndex(Find(id));
    Q_EMIT FolderChosen();
}

void CBurnFolderTreeCtrl::EditFolder(int id)
{
    const QModelIndex index = Find(id);
    scrollTo(index);
    edit(index);
}

QMimeData* CBurnFolderTreeCtrl::MakeMimeData(const QModelIndexList& items) const
{
    const int id = items.isEmpty() ? 0 : items.front().data(IdRole).toInt();
    if (id == 0)
        return nullptr;
    auto* const data = new QMimeData;
    data->setData(FolderFormat, QByteArray::number(id));
    return data;
}

Qt::DropAction CBurnFolderTreeCtrl::ChooseDropAction(
    const QMimeData& data, const QModelIndex&, Qt::DropActions possible, Qt::KeyboardModifiers) const
{
    if (data.hasFormat(FolderFormat))
        return Qt::MoveAction;
    if (!data.hasUrls())
        return Qt::IgnoreAction;
    return possible & Qt::CopyAction ? Qt::CopyAction : Qt::LinkAction; // the files stay where they are
}

void CBurnFolderTreeCtrl::Drop(const QMimeData& data, const QModelIndex& target, Qt::DropAction)
{
    const int folder = target.data(IdRole).toInt();
    if (data.hasFormat(FolderFormat))
        return m_basket.MoveFolder(data.data(FolderFormat).toInt(), folder);
    CDirRefTable entries;
    for (const QString& path : GetFilePaths(data))
        entries.Add(m_data.GetEntryForPath(path));
    m_basket.Remove(entries); // from another folder of the disc
    m_basket.Add(folder, entries);
}
