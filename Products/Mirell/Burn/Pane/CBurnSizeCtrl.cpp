#include "Products/Mirell/Burn/Pane/CBurnSizeCtrl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPainter>

using orv::Str;

namespace {

constexpr int Height = 26, BarHeight = 4;
constexpr double NearlyFull = 0.95;
constexpr const char* TextColour = "Pane/Burnbasket/SpaceUsedBar/BarText";
constexpr const char* GroundColour = "Pane/Burnbasket/SpaceUsedBar/Background";
constexpr const char* RoomColour = "Pane/Burnbasket/SpaceUsedBar/GreenTop";
constexpr const char* NearlyFullColour = "Pane/Burnbasket/SpaceUsedBar/YellowTop";
constexpr const char* TooMuchColour = "Pane/Burnbasket/SpaceUsedBar/RedTop";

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
    m_text
        = Str(m_part > 1     ? orv::TextId(227872, "%3 files, %1. That is %2 too much.")
                : files == 1 ? orv::TextId(227870, "One file, %1. Room for %2 more.")
                             : orv::TextId(227871, "%3 files, %1. Room for %2 more."))
              .arg(orv::FormatByteSize(bytes), orv::FormatByteSize(m_part > 1 ? bytes - discBytes : discBytes - bytes))
              .replace(QStringLiteral("%3"), orv::FormatNumberForLocale(files));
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
    painter.setPen(ThemeColor(TextColour));
    painter.drawText(rect().adjusted(0, 0, 0, -BarHeight - 2), Qt::AlignLeft | Qt::AlignVCenter,
        fontMetrics().elidedText(m_text, Qt::ElideRight, width()));
    const QRect bar(0, height() - BarHeight - 1, width(), BarHeight);
    painter.fillRect(bar, ThemeColor(GroundColour));
    const char* const colour = m_part > 1 ? TooMuchColour : m_part > NearlyFull ? NearlyFullColour : RoomColour;
    if (m_part > 0)
        painter.fillRect(QRect(bar.topLeft(), QSize(std::max(1, int(bar.width() * std::min(m_part, 1.0))), BarHeight)),
            ThemeColor(colour));
}
