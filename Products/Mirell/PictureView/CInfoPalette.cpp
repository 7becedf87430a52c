#include "Products/Mirell/PictureView/CInfoPalette.h"

#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CGenericPropertyPickerDialog.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QHelpEvent>
#include <QToolTip>

using namespace Qt::StringLiterals;

namespace {

// From the top of the card.
constexpr int s_line = 18, s_padding = 8;
constexpr int s_modelTop = 6, s_lensTop = s_modelTop + s_line;
constexpr int s_signsTop = s_lensTop + s_line + 4, s_signsHeight = 28;
constexpr int s_valuesTop = s_signsTop + s_signsHeight, s_valuesHeight = 2 * s_line;
constexpr int s_footerTop = s_valuesTop + s_valuesHeight + 2, s_footerHeight = 24;
constexpr int s_height = s_footerTop + s_footerHeight;
constexpr int s_narrowest = 210, s_widest = 400;

// What isn't known is a quiet dash.
void DrawText(QPainter& painter, const QRect& rect, Qt::Alignment alignment, const QString& text, const QColor& colour)
{
    painter.setPen(text.isEmpty() ? Look::Off() : colour);
    painter.drawText(rect, alignment | Qt::AlignVCenter,
        text.isEmpty() ? u"–"_s : painter.fontMetrics().elidedText(text, Qt::ElideRight, rect.width()));
}

void DrawPair(QPainter& painter, const QRect& row, const QString& name, const QFont& font, const QString& fact)
{
    painter.setFont(Look::Small());
    DrawText(painter, row, Qt::AlignRight, fact, Look::Dim());
    const int taken = painter.fontMetrics().horizontalAdvance(fact) + s_padding;
    painter.setFont(font);
    DrawText(painter, row.adjusted(0, 0, -taken, 0), Qt::AlignLeft, name, Look::Text());
}

} // namespace

CInfoPalette::CInfoPalette(IBrowser& browser, QWidget* parent)
    : CThemedControl(parent)
    , m_browser(browser)
{
    setObjectName(u"InfoPalette"_s);
    setAccessibleName(orv::Str(121200, "How the picture was taken"));
    setFocusPolicy(Qt::NoFocus);
}

CInfoPalette::~CInfoPalette()
{
    m_port.Close();
}

QSize CInfoPalette::sizeHint() const
{
    return {s_narrowest + 30, s_height};
}

QSize CInfoPalette::minimumSizeHint() const
{
    return {s_narrowest, s_height};
}

void CInfoPalette::SetEntry(const DirEntryRefCountPtr& entry)
{
    m_entry = entry && (entry->IsImage() || entry->IsMedia()) ? entry : DirEntryRefCountPtr();
    Refresh();
}

void CInfoPalette::Refresh()
{
    m_threads.QuitAll(false);
    if (!m_entry || isHidden()) {
        Show({});
        return;
    }
    const std::vector<int> footer = m_browser.GetOptions()->Get<orv::CBrowserOptions>()->previewPhotoInfo;
    m_threads.Start(u"Camera summary"_s, [this, port = m_port, entry = m_entry, footer](auto& quit) {
        port.Post([this, summary = ReadCameraSummary(*entry, footer), stop = quit.GetStopToken()] {
            if (!stop.stop_requested())
                Show(summary);
        });
    });
}

void CInfoPalette::Show(const CameraSummary& summary)
{
    m_summary = summary;
    QStringList told{summary.model, summary.lens};
    for (const auto& value : summary.values)
        told.append(value.tip);
    told.append(summary.footer);
    told.removeAll(QString());
    setAccessibleDescription(told.join(u", "));
    update();
}

void CInfoPalette::ChooseFooter()
{
    const auto options = m_browser.GetOptions()->Get<orv::CBrowserOptions>();
    const std::vector<int> before = options->previewPhotoInfo;
    CGenericPropertyPickerDialog picker(
        window(), orv::Str(121201, "Last line: the first of these that a picture has"),
        [](const FieldInfo&) { return true; }, before, std::vector<int>{MDSF_EXIF_DATETIMEORIGINAL});
    if (picker.exec() != QDialog::Accepted)
        return;
    options->previewPhotoInfo = picker.GetOrderedFields();
    Refresh();
}

// Places

QRect CInfoPalette::GetCard() const
{
    QRect card(0, 0, std::min(width(), s_widest), s_height);
    card.moveCenter(rect().center());
    return card;
}

QRect CInfoPalette::GetRow(int top, int height) const
{
    const QRect card = GetCard();
    return {card.left() + s_padding, card.top() + top, card.width() - 2 * s_padding, height};
}

QRect CInfoPalette::GetCell(int top, int height, size_t column) const
{
    const QRect card = GetCard();
    const int width = (card.width() - 4) / static_cast<int>(m_summary.values.size());
    return {card.left() + 2 + static_cast<int>(column) * width, card.top() + top, width, height};
}

void CInfoPalette::PaintControl(QPainter& painter)
{
    Look::Box(painter, GetCard(), Look::Field(), Look::IsDark() ? QColor() : Look::Line(), 3);
    if (!m_entry)
        return;
    DrawPair(painter, GetRow(s_modelTop, s_line), m_summary.model, Look::Strong(), m_summary.dimensions);
    DrawPair(painter, GetRow(s_lensTop, s_line), m_summary.lens, Look::Small(), m_summary.fileSize);
    for (const int top : {s_signsTop, s_footerTop})
        painter.fillRect(GetRow(top, 1), Look::Line());

    painter.setFont(Look::Small());
    for (size_t column = 0; column < m_summary.signs.size(); ++column) {
        const CameraSummary::Sign& sign = m_summary.signs[column];
        const QRect cell = GetCell(s_signsTop + 2, s_signsHeight, column);
        if (sign.icon.isEmpty())
            DrawText(painter, cell, Qt::AlignHCenter, sign.letters, Look::Dim());
        else
            TintedIcon(sign.icon, Look::Dim()).paint(&painter, {cell.center() - QPoint(7, 7), QSize(16, 16)});

        const CameraSummary::Value& value = m_summary.values[column];
        const QRect number = GetCell(s_valuesTop + 2, s_line, column);
        DrawText(painter, number.adjusted(-3, 0, 3, 0), Qt::AlignHCenter, value.number, Look::Text());
        if (!value.unit.isEmpty())
            DrawText(painter, number.translated(0, s_line - 3), Qt::AlignHCenter, value.unit, Look::Dim());
    }
    DrawText(painter, GetRow(s_footerTop, s_footerHeight), Qt::AlignHCenter, m_summary.footer, Look::Dim());
}

// Tips

QString CInfoPalette::GetTip(QPoint point) const
{
    for (size_t column = 0; column < m_summary.signs.size(); ++column) {
        if (GetCell(s_signsTop, s_signsHeight, column).contains(point))
            return m_summary.signs[column].tip;
        if (GetCell(s_valuesTop, s_valuesHeight, column).contains(point))
            return m_summary.values[column].tip;
    }
    return point.y() < GetCard().top() + s_lensTop ? m_summary.model
        : point.y() < GetCard().top() + s_signsTop ? m_summary.lens
                                                   : m_summary.footer;
}

bool CInfoPalette::event(QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return CThemedControl::event(event);
    const auto& help = *static_cast<QHelpEvent*>(event);
    QToolTip::showText(help.globalPos(), GetTip(help.pos()), this);
    return true;
}
