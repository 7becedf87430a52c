#include "Products/Mirell/Controls/CPropsGroup.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/RegKey.h"

#include <QPainter>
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
    update();
}

void CPropsGroupTitle::PaintControl(QPainter& painter)
{
    PaintChevron(painter, {11, height() / 2.0}, m_isOpen ? Chevron::Down : Chevron::Right,
        IsHovered() ? Look::Text() : Look::Dim());
    painter.setFont(Look::Strong());
    painter.setPen(Look::Text());
    painter.drawText(rect().adjusted(22, 0, -8, 0), Qt::AlignVCenter | Qt::AlignLeft, m_title);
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
    : QWidget(parent)
    , m_title(title)
    , m_head(new CPropsGroupTitle(title))
    , m_content(new QWidget)
{
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addWidget(m_head);
    all->addWidget(m_content);
    m_body = new QVBoxLayout(m_content);
    m_body->setContentsMargins(0, 0, 0, Look::Step);
    m_body->setSpacing(0);
    connect(m_head, &CPropsGroupTitle::Toggled, this, [this] {
        SetOpen(!m_isOpen);
        Q_EMIT OpenChanged(m_isOpen);
    });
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
