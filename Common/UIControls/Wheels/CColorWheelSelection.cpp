#include "Common/UIControls/Wheels/CColorWheelSelection.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Wheels/CHueDisc.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QPainter>
#include <QRadioButton>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

// A radio button has the keys and the exclusive choice; it only looks different here.
class CColorWheelSelection::Chip : public QRadioButton {
public:
    explicit Chip(QWidget* strip)
        : QRadioButton(strip)
    {
        setFixedSize(22, 22);
        setToolTip(Str(17385, "Edit this colour range"));
    }

    void Show(const Entry& entry)
    {
        m_color = CHueDisc::ColorOf((entry.HueRangeX + entry.HueRangeY) / 2);
        setAccessibleDescription(m_color.name().toUpper());
        update();
    }

protected:
    [[nodiscard]] bool hitButton(const QPoint& /*position*/) const override { return true; }

    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        Look::Box(painter, rect().adjusted(4, 4, -4, -4), isEnabled() ? m_color : Look::Track(), {}, 7);
        if (isChecked() || underMouse())
            Look::Box(painter, rect().adjusted(1, 1, -1, -1), {},
                hasFocus()                       ? Look::Accent()
                    : isChecked() && isEnabled() ? Look::Text()
                                                 : Look::Track(),
                10);
    }

private:
    QColor m_color;
};

CColorWheelSelection::CColorWheelSelection(QWidget* parent)
    : QWidget(parent)
    , m_grid(new QGridLayout)
    , m_add(IconButton(u"plus-lg"_s, Str(17383, "Add a colour range"), 24, 14))
    , m_remove(IconButton(u"trash3"_s, Str(17384, "Remove this colour range"), 24, 14))
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(2);
    m_grid->setSpacing(2);
    row->addLayout(m_grid);
    row->addWidget(m_add, 0, Qt::AlignTop);
    row->addStretch();
    row->addWidget(m_remove, 0, Qt::AlignTop);
    connect(m_add, &QAbstractButton::clicked, this, &CColorWheelSelection::Add);
    connect(m_remove, &QAbstractButton::clicked, this, &CColorWheelSelection::RemoveActive);
    Load({});
}

void CColorWheelSelection::Append(const Entry& entry)
{
    const Range range{entry, new QCheckBox(this), new Chip(this)};
    range.box->setChecked(true);
    range.box->setToolTip(Str(17382, "Switch this colour range on or off"));
    range.box->setFixedWidth(15);
    range.chip->Show(entry);
    connect(range.box, &QCheckBox::clicked, this, &CColorWheelSelection::UsedChanged);
    connect(range.chip, &QRadioButton::clicked, this, [this, chip = range.chip] {
        const auto index = static_cast<int>(std::ranges::find(m_ranges, chip, &Range::chip) - m_ranges.begin());
        if (std::exchange(m_active, index) != index)
            Q_EMIT ActiveChanged();
    });
    m_ranges.push_back(range);
}

void CColorWheelSelection::Arrange(int active)
{
    m_active = active;
    QWidget* last = m_remove; // the buttons keep their place in the order of Tab, and the ranges follow them
    for (int i = 0; i < GetCount(); ++i) {
        const Range& range = m_ranges[size_t(i)];
        range.chip->setAccessibleName(Str(116008, "Colour range %1").arg(i + 1));
        range.box->setAccessibleName(Str(116009, "Use colour range %1").arg(i + 1));
        for (QWidget* part : std::initializer_list<QWidget*>{range.chip, range.box}) {
            m_grid->removeWidget(part);
            m_grid->addWidget(part, part == range.box, i, Qt::AlignHCenter);
            setTabOrder(std::exchange(last, part), part);
        }
    }
    m_ranges[size_t(active)].chip->setChecked(true);
    m_add->setEnabled(GetCount() < MaxCount);
    m_remove->setEnabled(GetCount() > 1);
}

void CColorWheelSelection::Load(const std::vector<Entry>& entries)
{
    for (const Range& range : std::exchange(m_ranges, {}))
        qDeleteAll(std::initializer_list<QWidget*>{range.box, range.chip});
    for (const Entry& entry : entries)
        Append(entry);
    if (m_ranges.empty())
        Append({});
    Arrange(0);
}

void CColorWheelSelection::SetEntry(int index, const Entry& entry)
{
    Range& range = m_ranges.at(size_t(index));
    range.entry = entry;
    range.chip->Show(entry);
}

std::vector<CColorWheelSelection::Entry> CColorWheelSelection::GetUsedEntries() const
{
    std::vector<Entry> used;
    for (const Range& range : m_ranges)
        if (range.box->isChecked())
            used.push_back(range.entry);
    return used;
}

int CColorWheelSelection::GetActivePosition() const
{
    const auto isUsed = [](const Range& range) { return range.box->isChecked(); };
    const auto active = m_ranges.begin() + m_active;
    return isUsed(*active) ? static_cast<int>(std::count_if(m_ranges.begin(), active, isUsed)) : -1;
}

void CColorWheelSelection::Add()
{
    Append({});
    Arrange(GetCount() - 1);
    Q_EMIT ActiveChanged();
    Q_EMIT UsedChanged();
}

void CColorWheelSelection::RemoveActive()
{
    if (GetCount() < 2)
        return;
    const Range gone = m_ranges[size_t(m_active)];
    m_ranges.erase(m_ranges.begin() + m_active);
    qDeleteAll(std::initializer_list<QWidget*>{gone.box, gone.chip});
    Arrange(std::min(m_active, GetCount() - 1));
    Q_EMIT ActiveChanged();
    Q_EMIT UsedChanged();
}
