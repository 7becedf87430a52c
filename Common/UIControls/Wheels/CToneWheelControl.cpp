#include "Common/UIControls/Wheels/CToneWheelControl.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QBoxLayout>

CToneWheelControl::CToneWheelControl(Qt::Orientation orientation, QWidget* parent)
    : QWidget(parent)
    , m_wheels{new CToneWheel(orv::Str(17378, "Shadows")), new CToneWheel(orv::Str(17377, "Midtones")),
          new CToneWheel(orv::Str(17376, "Highlights"))}
{
    auto* line = new QBoxLayout(orientation == Qt::Vertical ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight, this);
    line->setContentsMargins({});
    line->setSpacing(4);
    for (const Range range : {Highlights, Midtones, Shadows}) {
        line->addWidget(m_wheels[range]);
        connect(m_wheels[range], &CToneWheel::ToneChanged, this, [this, range] { Q_EMIT Changed(range); });
        connect(m_wheels[range], &CToneWheel::EditEnded, this, [this, range] { Q_EMIT EditEnded(range); });
    }
}

void CToneWheelControl::SetTones(const Tones& tones)
{
    for (size_t range = 0; range < tones.size(); ++range)
        m_wheels[range]->SetTone(tones[range]);
}

CToneWheelControl::Tones CToneWheelControl::GetTones() const
{
    return {m_wheels[Shadows]->GetTone(), m_wheels[Midtones]->GetTone(), m_wheels[Highlights]->GetTone()};
}

bool CToneWheelControl::IsNeutral() const
{
    return std::ranges::all_of(GetTones(), &WheelTone::IsNeutral);
}
