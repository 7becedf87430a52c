#include "Common/ZozuDez/Tools/Colours/CMirellDrawingPaletteButton.h"

#include "Common/PImage/Drawing/PaintSurface.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Tools/Colours/CDrawingColours.h"

#include <QAction>
#include <QPainter>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {
constexpr int Side = 20, Shift = 10, IconSide = 15, SquaresTop = IconSide + 3;
}

class CMirellDrawingPaletteButton::CSquare final : public QAbstractButton {
public:
    CSquare(CMirellDrawingPaletteButton& owner, DrawingColour which, const QString& name, int offset)
        : QAbstractButton(&owner)
        , m_owner(owner)
        , m_which(which)
    {
        setToolTip(name);
        setAccessibleName(name);
        setFocusPolicy(Qt::TabFocus);
        setGeometry(offset, SquaresTop + offset, Side, Side);
        connect(this, &QAbstractButton::clicked, this, [this] { CDrawingColours::Instance().Ask(window(), m_which); });
    }

protected:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        const QColor colour = CDrawingColours::Instance().Get(m_which);
        QPainter painter(this);
        Look::Box(painter, rect(), m_owner.m_showsGreys ? ToQColor(ToGreyColour(ToColorRef(colour))) : colour,
            hasFocus() ? Look::Accent() : Look::Dim(), 3);
    }

private:
    const CMirellDrawingPaletteButton& m_owner;
    const DrawingColour m_which;
};

CMirellDrawingPaletteButton::CMirellDrawingPaletteButton(QWidget* parent)
    : QWidget(parent)
{
    CDrawingColours* colours = &CDrawingColours::Instance();
    setFixedSize(Side + Shift, SquaresTop + Side + Shift);
    const auto addButton = [&](const QString& icon, const QString& tip, int left, void (CDrawingColours::*action)()) {
        QToolButton* button = IconButton(icon, tip, IconSide, 10);
        button->setParent(this);
        button->setFocusPolicy(Qt::TabFocus);
        button->move(left, 0);
        connect(button, &QToolButton::clicked, colours, action);
        return button;
    };
    QToolButton* reset
        = addButton(u"square-half"_s, Str(29242, "Reset to black and white"), 0, &CDrawingColours::Reset);
    QToolButton* swap = addButton(u"arrow-left-right"_s, Str(29243, "Swap colours"), IconSide, &CDrawingColours::Swap);
    auto* front = new CSquare(*this, DrawingColour::Foreground, Str(29240, "Foreground colour"), 0);
    auto* back = new CSquare(*this, DrawingColour::Background, Str(29241, "Background colour"), Shift);
    back->stackUnder(front);
    m_buttons = {front, back, reset, swap};
    connect(colours, &CDrawingColours::Changed, this, qOverload<>(&QWidget::update));
}

void CMirellDrawingPaletteButton::TellKeysOf(const std::array<QAction*, 4>& commands)
{
    for (size_t i = 0; i < m_buttons.size(); ++i) {
        const auto tell = [button = m_buttons[i], command = commands[i]] {
            const QString keys = command->shortcut().toString(QKeySequence::NativeText),
                          name = button->accessibleName();
            button->setToolTip(keys.isEmpty() ? name : u"%1 (%2)"_s.arg(name, keys));
        };
        tell();
        connect(commands[i], &QAction::changed, m_buttons[i], tell);
    }
}

void CMirellDrawingPaletteButton::ShowAsGreys(bool asGreys)
{
    if (std::exchange(m_showsGreys, asGreys) != asGreys)
        update();
}

} // namespace orv
