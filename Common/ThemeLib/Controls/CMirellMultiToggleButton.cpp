#include "Common/ThemeLib/Controls/CMirellMultiToggleButton.h"

#include "Common/ThemeLib/Look.h"

#include <QHBoxLayout>
#include <QPainter>
#include <QRadioButton>
#include <QStyleOptionButton>

namespace {

// A radio button has the keys, the exclusive choice and the role for screen readers; it only looks different here.
class CSegment : public QRadioButton {
public:
    enum End { None = 0, Left = 1, Right = 2 };

    CSegment(const MultiToggleSegment& segment, int ends)
        : QRadioButton(segment.text)
        , m_ends(ends)
    {
        setIconSize({16, 16});
        if (!segment.icon.isEmpty())
            setIcon(ThemeIcon(segment.icon));
        setToolTip(segment.tip);
        setAccessibleName(segment.text.isEmpty() ? segment.tip : QString());
        setAttribute(Qt::WA_Hover);
    }

    [[nodiscard]] QSize sizeHint() const override
    {
        const int iconWidth = icon().isNull() ? 0 : iconSize().width() + Look::Step;
        return {fontMetrics().size(Qt::TextShowMnemonic, text()).width() + iconWidth + 28, Look::ControlHeight};
    }
    [[nodiscard]] QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    [[nodiscard]] bool hitButton(const QPoint& position) const override { return rect().contains(position); }

    void paintEvent(QPaintEvent* /*event*/) override
    {
        QStyleOptionButton option;
        option.initFrom(this);
        option.state |= isChecked() ? QStyle::State_On : QStyle::State_Off;
        option.text = text();
        option.icon = icon();
        option.iconSize = iconSize();

        const bool isHot = isEnabled() && underMouse();
        const QColor fill = isChecked() && isEnabled() ? Look::Checked()
            : isChecked() || isHot                     ? ThemeColor("Button/Push/BackgroundHilite")
                                                       : Look::Raised();
        QPainter painter(this);
        // Only the ends of the bar are round: the other corners lie outside, and neighbours share a line.
        const QRect shape = rect().adjusted(m_ends & Left ? 0 : -8, 0, m_ends & Right ? 0 : 8, 0);
        Look::Box(painter, shape, fill, Look::FieldLine());
        if (!(m_ends & Left))
            painter.fillRect(0, 0, 1, height(), Look::FieldLine());
        style()->drawControl(QStyle::CE_PushButtonLabel, &option, &painter, this);
        if (hasFocus() && window()->testAttribute(Qt::WA_KeyboardFocusChange))
            Look::Box(painter, rect(), {}, Look::Accent());
    }

private:
    int m_ends;
};

} // namespace

CMirellMultiToggleButton::CMirellMultiToggleButton(const QList<MultiToggleSegment>& segments, QWidget* parent)
    : QWidget(parent)
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(0);
    for (int i = 0; i < segments.size(); ++i) {
        auto* segment = new CSegment(segments[i],
            (i == 0 ? CSegment::Left : CSegment::None) | (i + 1 == segments.size() ? CSegment::Right : CSegment::None));
        row->addWidget(segment, 1);
        m_segments.append(segment);
        connect(segment, &QRadioButton::toggled, this, [this, i](bool isOn) {
            if (isOn)
                Q_EMIT Selected(i);
        });
        connect(segment, &QRadioButton::clicked, this, [this, i] { Q_EMIT Clicked(i); });
    }
    SetCheckedIndex(0);
}

// Equally wide, but where room is short each has at least that of its text.
QSize CMirellMultiToggleButton::sizeHint() const
{
    QSize widest;
    for (const QRadioButton* segment : m_segments)
        widest = widest.expandedTo(segment->sizeHint());
    return {widest.width() * int(m_segments.size()), widest.height()};
}

void CMirellMultiToggleButton::SetCheckedIndex(int index)
{
    const QSignalBlocker quiet(m_segments.at(index));
    m_segments.at(index)->setChecked(true);
}

int CMirellMultiToggleButton::GetCheckedIndex() const
{
    return static_cast<int>(std::ranges::find_if(m_segments, &QRadioButton::isChecked) - m_segments.begin());
}
