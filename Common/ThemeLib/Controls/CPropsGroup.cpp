#include "Common/ThemeLib/Controls/CPropsGroup.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QAbstractButton>
#include <QEvent>
#include <QPainter>
#include <QScrollBar>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

orv::RegKey OpenGroupsKey(const QString& page)
{
    const QString pane = QString::fromUtf16(orv::ApplicationKeyPath) + u"\\PropertiesPane\\"_s;
    return {orv::RegRoot::User, pane + page + u"\\Groups"_s};
}

} // namespace

CPropsGroupTitle::CPropsGroupTitle(const QString& title, QWidget* parent)
    : CThemedControl(parent)
    , m_title(title)
{
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setAccessibleName(title);
}

QSize CPropsGroupTitle::sizeHint() const
{
    return {100, Look::RowHeight};
}

void CPropsGroupTitle::SetOpen(bool open)
{
    m_isOpen = open;
    ShowNewValue();
}

void CPropsGroupTitle::SetChanged(bool isChanged)
{
    if (std::exchange(m_isChanged, isChanged) != isChanged)
        update();
}

void CPropsGroupTitle::SetTitle(const QString& title)
{
    m_title = title;
    setAccessibleName(title);
    update();
}

QString CPropsGroupTitle::GetValueText() const
{
    const QString state = m_isOpen ? orv::Str(115080, "open") : orv::Str(115081, "closed");
    return m_isChanged ? orv::Str(115082, "%1, changed").arg(state) : state;
}

void CPropsGroupTitle::PaintControl(QPainter& painter)
{
    PaintChevron(painter, {11, height() / 2.0}, m_isOpen ? Chevron::Down : Chevron::Right,
        IsHovered() ? Look::Text() : Look::Dim());
    painter.setFont(Look::Strong());
    painter.setPen(Look::Text());
    const QRect room = rect().adjusted(22, 0, m_isChanged ? -16 : -8, 0);
    const QString title = painter.fontMetrics().elidedText(m_title, Qt::ElideRight, room.width());
    painter.drawText(room, Qt::AlignVCenter | Qt::AlignLeft, title);
    if (m_isChanged)
        Look::Box(painter,
            QRectF(room.left() + painter.fontMetrics().horizontalAdvance(title) + 8, height() / 2. - 2.5, 6, 6),
            Look::Accent(), {}, 3);
}

void CPropsGroupTitle::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        Q_EMIT Toggled();
}

void CPropsGroupTitle::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    if (key == Qt::Key_Space || (key == Qt::Key_Right && !m_isOpen) || (key == Qt::Key_Left && m_isOpen))
        Q_EMIT Toggled();
    else
        CThemedControl::keyPressEvent(event);
}

CPropsGroup::CPropsGroup(const QString& title, QWidget* parent)
    : CPropsGroup(title, Style::Compact, parent)
{
}

CPropsGroup::CPropsGroup(const QString& title, Style style, QWidget* parent)
    : QWidget(parent)
    , m_title(title)
    , m_head(new CPropsGroupTitle(title))
    , m_tools(new QHBoxLayout)
    , m_content(new QWidget)
{
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addLayout(m_tools);
    m_tools->setSpacing(0);
    m_tools->addWidget(m_head, 1);
    all->addWidget(m_content);
    m_body = new QVBoxLayout(m_content);
    m_body->setContentsMargins(0, 0, 0, Look::Step);
    m_body->setSpacing(0);
    if (style == Style::Panel) {
        m_tools->setContentsMargins(6, Look::Step, 8, Look::Step);
        m_body->setContentsMargins(Look::PaneMargin, 0, Look::PaneMargin, Look::PaneMargin);
        QFrame* line = Divider();
        line->setBackgroundRole(QPalette::Dark);
        all->addWidget(line);
    }
    connect(m_head, &CPropsGroupTitle::Toggled, this, [this] {
        SetOpen(!m_isOpen);
        Q_EMIT OpenChanged(m_isOpen);
    });
}

QToolButton* CPropsGroup::AddTool(const QString& icon, const QString& tip)
{
    QToolButton* tool = IconButton(icon, tip, Look::RowHeight, 14);
    QWidget* const before = m_tools->itemAt(m_tools->count() - 1)->widget();
    m_tools->addWidget(tool);
    setTabOrder(before, tool);
    return tool;
}

QToolButton* CPropsGroup::AddSwitch(const QString& tip)
{
    QToolButton* tool = AddTool(u"toggle-off"_s, tip);
    tool->setCheckable(true);
    tool->setProperty(StyleMark::Bare, true);
    connect(tool, &QToolButton::toggled, tool,
        [tool](bool isOn) { tool->setIcon(ThemeIcon(isOn ? u"toggle-on"_s : u"toggle-off"_s)); });
    tool->setChecked(true);
    return tool;
}

void CPropsGroup::RememberOpen(const QString& page, bool startsOpen)
{
    SetOpen(OpenGroupsKey(page).GetDWORD(m_title, startsOpen));
    connect(this, &CPropsGroup::OpenChanged, this,
        [this, page](bool open) { OpenGroupsKey(page).SetDWORD(m_title, open); });
}

void CPropsGroup::SetOpen(bool open)
{
    m_isOpen = open;
    m_head->SetOpen(open);
    m_content->setVisible(open);
}

CPropsColumn::CPropsColumn(QWidget* parent)
    : QScrollArea(parent)
{
    setFrameShape(QFrame::NoFrame);
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::NoFocus);
}

void CPropsColumn::SetGroups(const std::vector<CPropsGroup*>& groups)
{
    auto* content = new QWidget;
    auto* layout = new QVBoxLayout(content);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    for (CPropsGroup* group : groups)
        layout->addWidget(group);
    layout->addStretch();
    setWidget(content);
}

bool CPropsColumn::FocusFirstValue()
{
    for (QWidget* each = nextInFocusChain(); each != this; each = each->nextInFocusChain())
        if (isAncestorOf(each) && each->isVisible() && each->isEnabled() && each->focusPolicy() & Qt::TabFocus
            && !qobject_cast<QAbstractButton*>(each) && !qobject_cast<CPropsGroupTitle*>(each)) {
            each->setFocus(Qt::TabFocusReason);
            ensureWidgetVisible(each);
            return true;
        }
    return false;
}

// It only scrolls up and down: what stands at the right, such as the numbers of sliders, must have its room.
QSize CPropsColumn::minimumSizeHint() const
{
    constexpr int Most = 340;
    const QSize least = QScrollArea::minimumSizeHint();
    if (!widget())
        return least;
    const int wanted = widget()->minimumSizeHint().width() + verticalScrollBar()->sizeHint().width();
    return least.expandedTo({std::min(wanted, Look::ForText(Most)), 0});
}

bool CPropsColumn::eventFilter(QObject* content, QEvent* event)
{
    if (event->type() == QEvent::LayoutRequest)
        updateGeometry();
    return QScrollArea::eventFilter(content, event);
}
