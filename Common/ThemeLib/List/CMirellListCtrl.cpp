#include "Common/ThemeLib/List/CMirellListCtrl.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/CMirellEdit.h"
#include "Common/ThemeLib/Look.h"

#include <QPainter>
#include <QStyledItemDelegate>

namespace {

constexpr int MarkRole = Qt::UserRole + 1;
constexpr QStringView RefusedInNames = u"\\/:*?\"<>|"; // many disks and other systems can't store them

QColor Mix(const QColor& one, const QColor& other, double share)
{
    const auto mix = [share](float a, float b) { return a + (b - a) * static_cast<float>(share); };
    return QColor::fromRgbF(
        mix(one.redF(), other.redF()), mix(one.greenF(), other.greenF()), mix(one.blueF(), other.blueF()));
}

} // namespace

class CMirellListCtrl::Delegate : public QStyledItemDelegate {
public:
    explicit Delegate(CMirellListCtrl& list)
        : QStyledItemDelegate(&list)
        , m_list(list)
    {
    }

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override
    {
        if (index.column() != 0)
            return nullptr;
        // What the name has already may stay.
        QString refused = RefusedInNames.toString();
        refused.removeIf([name = index.data().toString()](QChar c) { return name.contains(c); });
        auto* const edit = new CMirellAlphanumericEdit({.refused = refused}, parent);
        edit->setAccessibleName(m_list.headerItem()->text(0));
        return edit;
    }

    void setEditorData(QWidget* editor, const QModelIndex& index) const override
    {
        auto* const edit = static_cast<QLineEdit*>(editor);
        const QString name = index.data().toString();
        edit->setText(name);
        // The list selects everything right after this.
        if (const auto dot = static_cast<int>(name.lastIndexOf(u'.')); dot > 0)
            QMetaObject::invokeMethod(
                edit, [edit, dot] { edit->setSelection(0, dot); }, Qt::QueuedConnection);
    }

    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override
    {
        const auto* const edit = static_cast<QLineEdit*>(editor);
        const QString name = edit->text().trimmed();
        const bool isNews = edit->isModified() && name != index.data().toString(); // " a.jpg" may stay
        if (isNews && m_list.m_takeName && m_list.m_takeName(index.row(), name))
            model->setData(index, name);
    }

    QString displayText(const QVariant& value, const QLocale&) const override
    {
        return orv::ToDisplayName(value.toString());
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        if (index.siblingAtColumn(0).data(MarkRole).toBool())
            painter->fillRect(option.rect, Mix(Look::Field(), Look::Accent(), .1));
        QStyledItemDelegate::paint(painter, option, index);
    }

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        const QModelIndex first = index.siblingAtColumn(0);
        QColor text;
        if (m_list.m_fadesTicked && first.data(Qt::CheckStateRole).toInt() == Qt::Checked) {
            text = Mix(Look::Text(), Look::Field(), .5);
        } else if (first.data(MarkRole).toBool()) {
            text = Mix(Look::Text(), Look::Accent(), .5);
        }
        if (text.isValid())
            option->palette.setColor(QPalette::Text, text);
    }

private:
    CMirellListCtrl& m_list;
};

CMirellListCtrl::CMirellListCtrl(const QStringList& columns, QWidget* parent)
    : QTreeWidget(parent)
{
    setHeaderLabels(columns);
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setAllColumnsShowFocus(true);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(EditKeyPressed | SelectedClicked);
    setItemDelegate(new Delegate(*this));
    for (int column = 1; column < columns.size(); ++column) // only the name can be changed
        setItemDelegateForColumn(column, itemDelegate());
}

void CMirellListCtrl::BeginRename(int row)
{
    if (QTreeWidgetItem* const item = topLevelItem(row)) {
        setFocus();
        setCurrentItem(item, 0, QItemSelectionModel::NoUpdate);
        editItem(item, 0);
    }
}

void CMirellListCtrl::focusInEvent(QFocusEvent* event)
{
    m_wasEntered = event->reason() == Qt::MouseFocusReason;
    QTreeWidget::focusInEvent(event);
}

void CMirellListCtrl::mousePressEvent(QMouseEvent* event)
{
    m_isEntering = std::exchange(m_wasEntered, false);
    QTreeWidget::mousePressEvent(event);
}

bool CMirellListCtrl::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event)
{
    return QTreeWidget::edit(index, m_isEntering && trigger == SelectedClicked ? NoEditTriggers : trigger, event);
}

void CMirellListCtrl::MarkRow(int row, bool isMarked)
{
    topLevelItem(row)->setData(0, MarkRole, isMarked);
    viewport()->update();
}

QList<int> CMirellListCtrl::GetSelectedRows() const
{
    QList<int> rows;
    for (const QModelIndex& index : selectionModel()->selectedRows())
        rows << index.row();
    std::ranges::sort(rows);
    if (const auto current = rows.indexOf(currentIndex().row()); current > 0)
        rows.move(current, 0);
    return rows;
}
