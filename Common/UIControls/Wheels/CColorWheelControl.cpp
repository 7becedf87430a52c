#include "Common/UIControls/Wheels/CColorWheelControl.h"

#include <QVBoxLayout>

CColorWheelControl::CColorWheelControl(QWidget* parent)
    : QWidget(parent)
    , m_wheel(new CColorWheel)
    , m_strip(new CColorWheelSelection)
{
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(4);
    column->addWidget(m_wheel, 1);
    column->addWidget(m_strip);
    ShowActive();

    connect(m_wheel, &CColorWheel::RangeChanged, this, [this] {
        const WheelRange& range = m_wheel->GetRange();
        Entry entry = GetActive();
        entry.HueRangeX = float(range.start);
        entry.HueRangeY = float(range.end);
        entry.SatRangeLow = float(range.inner);
        entry.SatRangeHigh = float(range.outer);
        m_strip->SetEntry(m_strip->GetActiveIndex(), entry);
        Q_EMIT Changed();
    });
    connect(m_wheel, &CColorWheel::EditEnded, this, &CColorWheelControl::EditEnded);
    connect(m_strip, &CColorWheelSelection::ActiveChanged, this, [this] {
        ShowActive();
        Q_EMIT ActiveChanged();
    });
    connect(m_strip, &CColorWheelSelection::UsedChanged, this, [this] {
        Q_EMIT Changed();
        Q_EMIT EditEnded();
    });
}

void CColorWheelControl::Load(const std::vector<Entry>& entries)
{
    if (entries == Store())
        return;
    m_strip->Load(entries);
    ShowActive();
}

void CColorWheelControl::SetActive(const Entry& entry)
{
    m_strip->SetEntry(m_strip->GetActiveIndex(), entry);
    ShowActive();
}

void CColorWheelControl::ShowActive()
{
    const Entry& entry = GetActive();
    m_wheel->SetRange({entry.HueRangeX, entry.HueRangeY, entry.SatRangeLow, entry.SatRangeHigh});
    m_wheel->SetFeather(entry.Smoothness / 100.);
}
