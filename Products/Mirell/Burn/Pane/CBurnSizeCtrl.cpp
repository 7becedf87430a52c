#include "Products/Mirell/Burn/Pane/CBurnSizeCtrl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPainter>

using orv::Str;

namespace {

constexpr int Height = 26, BarHeight = 4;
constexpr double NearlyFull = 0.95;

} // namespace

CBurnSizeCtrl::CBurnSizeCtrl(QWidget* parent)
    : QWidget(parent)
{
    setObjectName(QStringLiteral("SpaceUsed"));
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    Show(0, 1, 0);
}

void CBurnSizeCtrl::Show(uint64_t bytes, uint64_t discBytes, int files)
{
    m_part = double(bytes) / double(std::max<uint64_t>(discBytes, 1));
    const QString used
        = Str(files == 1 ? orv::TextId(227870, "One file, %1 of %2") : orv::TextId(227871, "%3 files, %1 of %2"))
              .arg(orv::FormatByteSize(bytes), orv::FormatByteSize(discBytes))
              .replace(QStringLiteral("%3"), orv::FormatNumberForLocale(files));
    m_text = m_part > 1
        ? used + QStringLiteral(". ") + Str(227872, "%1 too much").arg(orv::FormatByteSize(bytes - discBytes))
        : used;
    setAccessibleName(m_text);
    setToolTip(m_text);
    update();
}

QSize CBurnSizeCtrl::sizeHint() const
{
    return {260, Height};
}

void CBurnSizeCtrl::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setPen(ThemeColor("Pane/Burnbasket/SpaceUsedBar/BarText"));
    painter.drawText(rect().adjusted(0, 0, 0, -BarHeight - 2), Qt::AlignLeft | Qt::AlignVCenter,
        fontMetrics().elidedText(m_text, Qt::ElideRight, width()));
    const QRect bar(0, height() - BarHeight - 1, width(), BarHeight);
    painter.fillRect(bar, ThemeColor("Pane/Burnbasket/SpaceUsedBar/Background"));
    const char* const colour = m_part > 1 ? "Pane/Burnbasket/SpaceUsedBar/RedTop"
        : m_part > NearlyFull             ? "Pane/Burnbasket/SpaceUsedBar/YellowTop"
                                          : "Pane/Burnbasket/SpaceUsedBar/GreenTop";
    if (m_part > 0)
        painter.fillRect(QRect(bar.topLeft(), QSize(std::max(1, int(bar.width() * std::min(m_part, 1.0))), BarHeight)),
            ThemeColor(colour));
}
