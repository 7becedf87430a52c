#include "Common/ZozuDez/Layers/Rows/CLayerPaletteItem.h"

#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/AdjustmentIcons.h"
#include "Common/ZozuDez/Layers/Rows/CLayerThumbnails.h"

#include <QEvent>
#include <QPainter>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int Middle = CLayerPaletteItem::Height / 2;
constexpr QRect ImagePlace(40, Middle - 20, 45, 41), MaskPlace(94, Middle - 20, 40, 41);
constexpr int ButtonSize = 24, NameGap = 10;

void PaintChecks(QPainter& painter, const QRect& place)
{
    constexpr int side = 4;
    painter.fillRect(place, Qt::white);
    for (int y = 0; y < place.height(); y += side)
        for (int x = y / side % 2 * side; x < place.width(); x += 2 * side)
            painter.fillRect(QRect(place.left() + x, place.top() + y, side, side) & place, Qt::lightGray);
}

void PaintCorners(QPainter& painter, const QRectF& around, const QColor& colour)
{
    const double arm = std::min({8., around.width() / 2, around.height() / 2});
    painter.setPen(QPen(colour, 2, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
    for (const QPointF corner : {around.topLeft(), around.topRight(), around.bottomLeft(), around.bottomRight()}) {
        const QPointF inwards = around.center() - corner;
        const QPointF line[] = {corner + QPointF(std::copysign(arm, inwards.x()), 0), corner,
            corner + QPointF(0, std::copysign(arm, inwards.y()))};
        painter.drawPolyline(line, 3);
    }
}

} // namespace

CLayerPaletteItem::CLayerPaletteItem(const CLayerThumbnails& thumbnails, QWidget* parent)
    : CThemedControl(parent)
    , m_thumbnails(thumbnails)
    , m_eye(IconButton(u"eye"_s, Str(45115, "Show or hide layer"), ButtonSize))
    , m_clip(IconButton(u"arrow-90deg-down"_s, Str(28212, "Clip layer to the layer below"), 18, 12))
    , m_effects(IconButton(u"stars"_s, Str(26376, "Layer effects"), ButtonSize))
{
    setFocusPolicy(Qt::NoFocus);
    for (QToolButton* button : {m_eye, m_clip, m_effects}) {
        button->setParent(this);
        button->setFocusPolicy(Qt::NoFocus);
        button->setProperty(StyleMark::Bare, true);
    }
    m_eye->move(7, Middle - ButtonSize / 2);
    m_clip->move(32, Middle - m_clip->height() / 2);
    connect(m_eye, &QToolButton::clicked, this, &CLayerPaletteItem::VisibilityToggled);
    connect(m_clip, &QToolButton::clicked, this, &CLayerPaletteItem::ClippingToggled);
    connect(m_effects, &QToolButton::clicked, this, &CLayerPaletteItem::EffectsRequested);
}

void CLayerPaletteItem::UpdateItem(const State& state)
{
    if (std::exchange(m_state, state) == state)
        return;
    const QString name
        = state.layer.name.isEmpty() && state.layer.properties.text ? Str(41062, "Empty text") : state.layer.name;
    if (name != accessibleName()) {
        setAccessibleName(name);
        setToolTip(name.left(200));
    }
    ShowButtons();
    ShowNewValue();
}

void CLayerPaletteItem::ShowButtons()
{
    const LayerProperties& layer = m_state.layer.properties;
    const auto show = [](QToolButton* button, const QString& icon, const QColor& colour, const QString& tip) {
        button->setIcon(TintedIcon(icon, colour));
        button->setToolTip(tip);
        button->setAccessibleName(tip);
    };
    show(m_eye, layer.visible ? u"eye"_s : u"eye-slash"_s, layer.visible ? TextColour() : Look::Off(),
        layer.visible ? Str(28211, "Hide layer") : Str(28210, "Show layer"));
    show(m_clip, u"arrow-90deg-down"_s, layer.clipped ? TextColour() : Look::Off(),
        layer.clipped ? Str(28213, "Release clipped layer") : Str(28212, "Clip layer to the layer below"));
    show(m_effects, u"stars"_s, TextColour(), Str(26376, "Layer effects"));
    m_clip->setVisible(layer.adjustment && (layer.clipped || underMouse()));
    m_effects->setVisible(!m_state.isBottom && layer.effects.HasActiveEffect());
}

std::optional<EditTarget> CLayerPaletteItem::TargetAt(QPoint point) const
{
    if (m_state.layer.HasMask() && MaskPlace.contains(point))
        return EditTarget::Mask;
    return ImagePlace.contains(point) ? std::optional(EditTarget::Image) : std::nullopt;
}

QString CLayerPaletteItem::GetValueText() const
{
    const LayerProperties& layer = m_state.layer.properties;
    QStringList facts;
    if (m_state.isSelected)
        facts << (m_state.target == EditTarget::Mask ? Str(146009, "mask selected") : Str(146010, "selected"));
    if (!layer.visible)
        facts << Str(146011, "hidden");
    if (layer.clipped)
        facts << Str(146012, "clipped");
    if (m_state.layer.HasMask())
        facts << (layer.maskEnabled ? Str(146013, "with a mask") : Str(146014, "mask switched off"));
    return facts.join(u", ");
}

QColor CLayerPaletteItem::TextColour() const
{
    if (!isEnabled())
        return Look::Off();
    return m_state.isSelected ? Look::SelectText() : m_state.layer.properties.visible ? Look::Text() : Look::Off();
}

QString CLayerPaletteItem::KindIcon() const
{
    const LayerProperties& layer = m_state.layer.properties;
    if (layer.adjustment)
        return GetAdjustmentIcon(layer.adjustment->GetAdjustmentLayerType());
    constexpr const char* byRenderType[] = {"type", "textarea-t", "bezier2", "circle", "square"};
    const auto type = size_t(layer.text->GetRenderType());
    return QString::fromLatin1(byRenderType[type < std::size(byRenderType) ? type : 0]);
}

void CLayerPaletteItem::PaintThumbnail(QPainter& painter, EditTarget target) const
{
    const LayerFacts& layer = m_state.layer;
    const bool isMask = target == EditTarget::Mask;
    const QRect room = isMask ? MaskPlace : ImagePlace;
    QRect place({},
        isMask || layer.HasPicture() ? layer.size.scaled(room.size(), Qt::KeepAspectRatio).expandedTo({4, 4})
                                     : QSize(20, 20));
    place.moveCenter(room.center());

    if (!isMask && !layer.HasPicture()) {
        TintedIcon(KindIcon(), TextColour()).paint(&painter, place);
        place.adjust(-2, -2, 2, 2);
    } else if (const QImage picture = m_thumbnails.Get(layer.id, target); picture.isNull()) {
        painter.fillRect(place, Look::Bar());
    } else {
        if (picture.hasAlphaChannel())
            PaintChecks(painter, place);
        painter.drawImage(
            place, picture.scaled(place.size() * devicePixelRatioF(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }
    if (isMask) {
        Look::Box(painter, place, Qt::transparent, Look::Track(), 0);
        if (!layer.properties.maskEnabled) {
            painter.setPen(QPen(Qt::red, 2.5));
            painter.drawLine(QRectF(place).topLeft(), QRectF(place).bottomRight());
        }
    }
    // Where there is nothing to choose between, the selected row says it all.
    const bool isTarget = m_state.target == target && layer.HasMask() && (isMask || !layer.properties.adjustment);
    const bool isShown = isMask && layer.properties.maskShown;
    if (isTarget || isShown)
        PaintCorners(painter, QRectF(place).adjusted(-3, -3, 3, 3), isShown ? Look::Link() : TextColour());
}

void CLayerPaletteItem::PaintControl(QPainter& painter)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(rect(), m_state.isSelected ? Look::Select() : IsHovered() ? Look::Bar() : Look::Pane());
    painter.fillRect(0, height() - 1, width(), 1, Look::Gap());
    PaintThumbnail(painter, EditTarget::Image);
    if (m_state.layer.HasMask())
        PaintThumbnail(painter, EditTarget::Mask);

    const QRect last = m_state.layer.HasMask() ? MaskPlace : ImagePlace;
    const int left = last.left() + last.width() + NameGap;
    const int room = (m_effects->isVisible() ? m_effects->x() : width()) - Look::Step - left;
    painter.setPen(TextColour());
    painter.drawText(QRect(left, 0, room, height()), Qt::AlignVCenter | Qt::TextSingleLine,
        fontMetrics().elidedText(accessibleName(), Qt::ElideRight, room));
    if (m_state.hasKeyboard && window()->testAttribute(Qt::WA_KeyboardFocusChange))
        Look::Box(painter, rect().adjusted(1, 1, -1, -2), Qt::transparent, Look::Accent(), 3);
}

bool CLayerPaletteItem::event(QEvent* event)
{
    if (event->type() == QEvent::Resize)
        m_effects->move(width() - ButtonSize - 8, Middle - ButtonSize / 2);
    if (event->type() == QEvent::Enter || event->type() == QEvent::Leave || event->type() == QEvent::EnabledChange)
        ShowButtons();
    return CThemedControl::event(event);
}

} // namespace orv
