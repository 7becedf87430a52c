#include "Common/ThemeLib/CThemedControl.h"

#include "Common/ThemeLib/Look.h"

#include <QAccessibleWidget>
#include <QEvent>
#include <QPainter>

namespace {

class ThemedAccessible : public QAccessibleWidget {
public:
    using QAccessibleWidget::QAccessibleWidget;

    QString text(QAccessible::Text kind) const override
    {
        return kind == QAccessible::Value ? static_cast<CThemedControl*>(widget())->GetValueText()
                                          : QAccessibleWidget::text(kind);
    }
};

// Asked for each class of an object, from the most derived upwards: derived controls may have their own.
QAccessibleInterface* MakeAccessible(const QString& className, QObject* object)
{
    return className == u"CThemedControl" ? new ThemedAccessible(static_cast<QWidget*>(object)) : nullptr;
}

} // namespace

CThemedControl::CThemedControl(QWidget* parent)
    : QWidget(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    setAttribute(Qt::WA_Hover);
    [[maybe_unused]] static const bool s_once = (QAccessible::installFactory(MakeAccessible), true);
}

void CThemedControl::ShowNewValue()
{
    update();
    if (QAccessible::isActive()) {
        QAccessibleValueChangeEvent event(this, GetValueText());
        QAccessible::updateAccessibility(&event);
    }
}

bool CThemedControl::ShowsFocus() const
{
    return hasFocus() && window()->testAttribute(Qt::WA_KeyboardFocusChange);
}

bool CThemedControl::event(QEvent* event)
{
    switch (event->type()) {
    case QEvent::PaletteChange:
        OnThemeChanged();
        [[fallthrough]];
    case QEvent::EnabledChange:
    case QEvent::FocusIn:
    case QEvent::FocusOut:
        update();
        break;
    default:
        break;
    }
    return QWidget::event(event);
}

void CThemedControl::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    PaintControl(painter);
    if (const QRectF ring = FocusRect(); ShowsFocus() && !ring.isEmpty())
        Look::Box(painter, ring, {}, Look::Accent());
}
