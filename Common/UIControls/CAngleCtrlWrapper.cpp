#include "Common/UIControls/CAngleCtrlWrapper.h"

#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/AngleControl.h"

#include <QHBoxLayout>

using namespace Qt::StringLiterals;

CAngleCtrlWrapper::CAngleCtrlWrapper(const QString& name, Sense sense, QWidget* parent)
    : QWidget(parent)
    , m_dial(new AngleControl)
    , m_number(new CMirellIntegerEdit(0, 359, 0, u"°"_s))
{
    m_dial->setAccessibleName(name);
    if (sense == Sense::Clockwise)
        m_dial->CountClockwise();
    m_number->setAccessibleName(name);
    m_number->setWrapping(true);
    auto* line = new QHBoxLayout(this);
    line->setContentsMargins(0, 0, 0, 0);
    line->setSpacing(Look::RowGap);
    line->addWidget(m_dial);
    line->addWidget(m_number);
    line->addStretch();

    const auto followDial = [this](double degrees) {
        SetAngle(qRound(degrees));
        Q_EMIT AngleChanged(GetAngle());
    };
    connect(m_dial, &CValueControl::ValueChanging, this, followDial);
    connect(m_dial, &CValueControl::ValueChanged, this, followDial);
    connect(m_dial, &CValueControl::ValueChanged, this, &CAngleCtrlWrapper::EditEnded);
    connect(m_number, &CMirellIntegerEdit::valueChanged, this, [this] {
        m_dial->SetAngle(GetAngle());
        Q_EMIT AngleChanged(GetAngle());
    });
    connect(m_number, &CMirellIntegerEdit::editingFinished, this, &CAngleCtrlWrapper::EditEnded);
}

void CAngleCtrlWrapper::SetAngle(int degrees)
{
    degrees = (degrees % 360 + 360) % 360;
    m_dial->SetAngle(degrees);
    const QSignalBlocker silence(m_number);
    if (degrees != m_number->value()) // what is being typed stays as it is
        m_number->setValue(degrees);
}

int CAngleCtrlWrapper::GetAngle() const
{
    return m_number->value();
}
