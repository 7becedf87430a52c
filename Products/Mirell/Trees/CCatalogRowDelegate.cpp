#include "Products/Mirell/Trees/CCatalogRowDelegate.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/Format.h"
#include "Products/Mirell/Trees/CBaseCategoryTree.h"
#include "Products/Mirell/Trees/CCategoryAccelUpdater.h"
#include "Products/Mirell/Trees/CPictureCounts.h"

#include <QPainter>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {

constexpr int s_button = 20;

QRect GetAssignButton(const QRect& row)
{
    return {row.right() - Look::PaneMargin - s_button + 1, row.top(), s_button, row.height()};
}

} // namespace

CCatalogRowDelegate::CCatalogRowDelegate(
    const CBaseCategoryTree& tree, CPictureCounts& counts, const QWidget& frame, QObject* parent)
    : CTickingDelegate(parent)
    , m_tree(tree)
    , m_counts(counts)
    , m_frame(frame)
{
}

bool CCatalogRowDelegate::IsOnAssignButton(const QModelIndex& index, const QRect& row, QPoint point) const
{
    return m_hasButtons && m_tree.GetItem(index).TakesPictures() && GetAssignButton(row).contains(point);
}

void CCatalogRowDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    constexpr int gap = 6, badge = 13;
    const CatalogTreeItem& item = m_tree.GetItem(index);
    const int pictures = m_counts.Get(item).value_or(0);
    const QString count = pictures > 0 ? orv::FormatNumberForLocale(pictures) : QString();
    const bool isTarget = item.IsTarget();
    const QRect inside = option.rect.adjusted(0, 0, -Look::PaneMargin - (m_hasButtons ? s_button + gap : 0), 0);
    const QString keys = CCategoryAccelUpdater::GetKeys(m_frame, item).toString(QKeySequence::NativeText);
    const int keysWidth = keys.isEmpty() ? 0 : QFontMetrics(Look::Small()).horizontalAdvance(keys) + 8;
    const int markWidth = isTarget ? badge : keysWidth; // only collections are targets, and they have no keys
    const int end = inside.right() - option.fontMetrics.horizontalAdvance(count) - (markWidth ? gap + markWidth : 0);

    QStyleOptionViewItem row = option;
    initStyleOption(&row, index);
    const QStyle* style = option.widget->style();
    const int textLeft = style->subElementRect(QStyle::SE_ItemViewItemText, &row, option.widget).left();
    row.text = QFontMetrics(row.font).elidedText(row.text, Qt::ElideRight, end - gap - textLeft);
    style->drawControl(QStyle::CE_ItemViewItem, &row, painter, option.widget);

    if (m_hasButtons && item.TakesPictures()) {
        QRect icon(0, 0, badge, badge);
        icon.moveCenter(GetAssignButton(option.rect).center());
        TintedIcon(u"plus-lg"_s, option.state & QStyle::State_MouseOver ? Look::Link() : Look::Dim())
            .paint(painter, icon);
    }
    if (isTarget)
        TintedIcon(u"bullseye"_s, Look::Link()).paint(painter, end, inside.center().y() - badge / 2 + 1, badge, badge);
    painter->save();
    painter->setPen(Look::Dim());
    painter->drawText(inside, Qt::AlignRight | Qt::AlignVCenter, count);
    if (!keys.isEmpty()) {
        const QRect cap(end, inside.top() + 4, keysWidth, inside.height() - 8);
        Look::Box(*painter, cap, Qt::transparent, Look::FieldLine(), 3);
        painter->setPen(Look::Dim());
        painter->setFont(Look::Small());
        painter->drawText(cap, Qt::AlignCenter, keys);
    }
    painter->restore();
}
