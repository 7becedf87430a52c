#include "Products/Mirell/Properties/CPropsRowLabel.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QMouseEvent>

using namespace Qt::StringLiterals;

namespace {

constexpr int UsualWidth = 108, Least = 60, Most = 320, EdgeWidth = 6;

orv::RegKey PaneKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\PropertiesPane"_s};
}

int InRange(int width)
{
    return width ? std::clamp(width, Least, Most) : 0;
}

} // namespace

CPropsRowLabel::CPropsRowLabel(const QString& name)
    : QLabel(name)
{
    setProperty(StyleMark::Quiet, true);
    setContentsMargins(0, 4, 0, 4);
    setMouseTracking(true);
    connect(&CPropsLabelColumn::Get(), &CPropsLabelColumn::Changed, this, &CPropsRowLabel::FitWidth);
    FitWidth();
}

void CPropsRowLabel::FitWidth()
{
    const int width = CPropsLabelColumn::Get().GetWidth();
    setMinimumHeight(0);
    setMaximumHeight(QWIDGETSIZE_MAX);
    setWordWrap(fontMetrics().horizontalAdvance(text()) > width);
    setFixedWidth(width);
    if (wordWrap())
        setFixedHeight(heightForWidth(width));
}

void CPropsRowLabel::changeEvent(QEvent* event)
{
    QLabel::changeEvent(event);
    if (event->type() == QEvent::FontChange)
        FitWidth(); // the desktop tells its text size late, or somebody changes it
}

bool CPropsRowLabel::IsOnEdge(const QMouseEvent& event) const
{
    return event.position().x() > width() - EdgeWidth;
}

// A click on the rest of the name belongs to the row.
void CPropsRowLabel::mousePressEvent(QMouseEvent* event)
{
    m_isDragging = event->button() == Qt::LeftButton && IsOnEdge(*event);
    event->setAccepted(m_isDragging);
}

void CPropsRowLabel::mouseMoveEvent(QMouseEvent* event)
{
    if (m_isDragging)
        CPropsLabelColumn::Get().SetWidth(qRound(event->position().x()) + EdgeWidth / 2);
    else
        setCursor(IsOnEdge(*event) ? Qt::SplitHCursor : Qt::ArrowCursor);
}

void CPropsRowLabel::mouseReleaseEvent(QMouseEvent* event)
{
    event->setAccepted(m_isDragging);
    if (std::exchange(m_isDragging, false))
        CPropsLabelColumn::Get().Store();
}

void CPropsRowLabel::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (!IsOnEdge(*event))
        return event->ignore();
    CPropsLabelColumn::Get().SetWidth(0);
    CPropsLabelColumn::Get().Store();
}

CPropsLabelColumn& CPropsLabelColumn::Get()
{
    static CPropsLabelColumn column;
    return column;
}

CPropsLabelColumn::CPropsLabelColumn()
    : m_width(InRange(int(PaneKey().GetDWORD(u"LabelSpace"_s, 0))))
{
}

int CPropsLabelColumn::GetWidth() const
{
    if (m_width)
        return m_width;
    const QString longest = orv::Str(40044, "Exposure compensation").section(u' ', -1);
    return std::max(UsualWidth, QFontMetrics(QApplication::font()).horizontalAdvance(longest) + 1);
}

void CPropsLabelColumn::SetWidth(int width)
{
    width = InRange(width);
    if (std::exchange(m_width, width) != width)
        Q_EMIT Changed();
}

void CPropsLabelColumn::Store() const
{
    PaneKey().SetDWORD(u"LabelSpace"_s, uint32_t(m_width));
}
