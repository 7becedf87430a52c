#include "Common/ThemeLib/Widgets.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"

#include <QDialog>
#include <QFrame>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QToolButton>

namespace {

class CIconPicture : public QWidget {
public:
    CIconPicture(QIcon icon, int size)
        : m_icon(std::move(icon))
    {
        setFixedSize(size, size);
    }
    QSize sizeHint() const override { return maximumSize(); }

protected:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        m_icon.paint(&painter, rect(), Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
    }

private:
    QIcon m_icon;
};

// In a dialog, Enter presses the button that has the keyboard: on "Browse…" it must not mean the dialog's action.
template<class Button>
class CEnterButton final : public Button {
public:
    using Button::Button;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (!isEnter || !qobject_cast<QDialog*>(this->window()))
            Button::keyPressEvent(event);
        else if (!event->isAutoRepeat())
            this->click();
    }
};

} // namespace

QToolButton* IconButton(const QString& icon, const QString& tip, int size, int iconSize)
{
    auto* button = new CEnterButton<QToolButton>;
    button->setIcon(ThemeIcon(icon));
    button->setIconSize({iconSize, iconSize});
    button->setFixedSize(size, size);
    button->setToolTip(tip);
    button->setAccessibleName(tip);
    button->setFocusPolicy(Qt::TabFocus);
    if (icon == QLatin1String("question-circle"))
        button->setObjectName("help"); // a dialog gives it F1
    return button;
}

QToolButton* TextButton(const QString& icon, const QString& text)
{
    auto* button = new CEnterButton<QToolButton>;
    button->setIcon(ThemeIcon(icon));
    button->setIconSize({16, 16});
    button->setText(text);
    button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    button->setFocusPolicy(Qt::TabFocus);
    return button;
}

QPushButton* PushButton(const QString& text, ButtonKind kind)
{
    auto* button = new CEnterButton<QPushButton>(text);
    button->setDefault(kind == ButtonKind::Default);
    button->setAutoDefault(kind == ButtonKind::Default);
    return button;
}

QLabel* Heading(const QString& text)
{
    auto* label = new QLabel(text);
    BreakLongWords(*label);
    label->setFont(Look::Strong());
    return label;
}

QLabel* Note(const QString& text)
{
    auto* label = new QLabel(text);
    BreakLongWords(*label);
    label->setProperty(StyleMark::Quiet, true);
    label->setWordWrap(true);
    return label;
}

QWidget* IconPicture(const QString& icon, int size)
{
    return new CIconPicture(ThemeIcon(icon), size);
}

QFrame* Divider()
{
    auto* line = new QFrame;
    line->setFixedHeight(1);
    line->setAutoFillBackground(true);
    line->setBackgroundRole(QPalette::Mid);
    return line;
}

QWidget* Gap(int width)
{
    auto* gap = new QWidget;
    gap->setFixedWidth(width);
    return gap;
}

QWidget* EmptyState(const QString& icon, const QString& what, const QString& help, QWidget* action)
{
    auto* whole = new QWidget;
    auto* column = new QVBoxLayout(whole);
    column->setSpacing(8);
    column->addStretch();
    QWidget* picture = IconPicture(icon, 36);
    picture->setEnabled(false);   // quiet
    picture->setMinimumHeight(0); // in a short pane it leaves the room to the text
    column->addWidget(picture, 0, Qt::AlignHCenter);
    column->addSpacing(4);
    QLabel* title = Heading(what);
    title->setAlignment(Qt::AlignCenter);
    column->addWidget(title);
    QLabel* text = Note(help);
    text->setAlignment(Qt::AlignCenter);
    column->addWidget(text);
    if (action) {
        column->addSpacing(8);
        column->addWidget(action, 0, Qt::AlignHCenter);
    }
    column->addStretch();
    return whole;
}
