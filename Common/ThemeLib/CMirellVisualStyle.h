// CMirellVisualStyle: paints every stock control of Qt in the current theme.
//
// There are no style sheets: a control that needs something special gets one of the marks below.
// Drawing is split over files by kind: Primitives, Controls and ComplexControls.
#pragma once

#include <QPalette>
#include <QProxyStyle>

// Marks are dynamic properties, set to true before the control is first shown.
namespace StyleMark {
constexpr char Quiet[] = "quiet";       // label: secondary text; field: its box appears under the pointer only
constexpr char Framed[] = "framed";     // list or tree inside a dialog: has a line around it
constexpr char Bare[] = "bare";         // tool button: switched on, it shows it by its icon alone
constexpr char OnCanvas[] = "onCanvas"; // scroll bar beside pictures
constexpr char Ticking[] = "ticking";   // tree: what is selected has its box ticked and no bar
constexpr char Tight[] = "tight";       // menu bar: its menus stand closer, by TightBy each
constexpr int TightBy = 10;
} // namespace StyleMark

class CMirellVisualStyle : public QProxyStyle {
    Q_OBJECT
public:
    CMirellVisualStyle();

    static QPalette MakePalette();

    using QProxyStyle::polish;
    void polish(QWidget* widget) override;
    void polish(QApplication* application) override;
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    int styleHint(
        StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* returnData) const override;
    void drawPrimitive(
        PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override;
    void drawControl(
        ControlElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
        const QWidget* widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl subControl,
        const QWidget* widget) const override;
    QRect subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const override;
    QSize sizeFromContents(
        ContentsType type, const QStyleOption* option, const QSize& size, const QWidget* widget) const override;
    QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override;
    QPixmap generatedIconPixmap(QIcon::Mode mode, const QPixmap& picture, const QStyleOption* option) const override;

private:
    bool DrawMenuItem(const QStyleOption* option, QPainter* painter) const;
    bool DrawToolButtonLabel(const QStyleOption* option, QPainter* painter) const;
    bool DrawPushButtonLabel(const QStyleOption* option, QPainter* painter) const;
    bool DrawTab(ControlElement element, const QStyleOption* option, QPainter* painter) const;
    bool DrawProgress(ControlElement element, const QStyleOption* option, QPainter* painter) const;
    void DrawField(
        ComplexControl control, const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const;
    bool DrawSlider(const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const;
    QRect ScrollBarPart(const QStyleOptionComplex* option, SubControl part) const;
    QRect GroupBoxPart(const QStyleOptionComplex* option, SubControl part) const;
};

// The arrow of trees, groups and drop-down buttons.
enum class Chevron { Right, Down, Up };
void PaintChevron(QPainter& painter, QPointF center, Chevron direction, const QColor& color);
