#include "Common/ZozuDez/Layers/LiveControls.h"

#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"

#include <QHBoxLayout>

namespace orv {

SliderRow* MakeLiveSlider(CEditMgr& session, const QString& caption, const SliderRow::Range& range,
    const std::function<void(double)>& apply, SliderRow::Style style)
{
    auto* row = new SliderRow(caption, range, style);
    QObject::connect(row, &SliderRow::ValueChanging, row, apply);
    QObject::connect(row, &SliderRow::ValueChanged, row, apply);
    QObject::connect(
        row->Slider(), &CValueControl::PointerReleased, row, [&session] { EndEditStep(session); },
        Qt::QueuedConnection);
    return row;
}

void ShowValue(SliderRow& row, double value)
{
    if (std::abs(row.GetValue() - value) > row.Slider()->Step() / 100)
        row.SetValue(value);
}

QWidget* MakeLabelledRow(const QString& label, std::initializer_list<QWidget*> fields)
{
    auto* row = new QWidget;
    auto* line = new QHBoxLayout(row);
    line->setContentsMargins(0, 2, 0, 2);
    line->setSpacing(6);
    auto* caption = new CMirellLabel(label, Qt::ElideRight);
    FixTextWidth(caption, SliderRow::CaptionWidth);
    line->addWidget(caption);
    for (QWidget* field : fields)
        line->addWidget(field, 1);
    line->addStretch(); // for fields that don't grow
    return row;
}

void PlaceBesidePicture(QWidget& dialog)
{
    constexpr QPoint room(12, 64); // for its frame and the status bar
    if (!dialog.parentWidget())
        return;
    const QRect window = dialog.parentWidget()->window()->geometry();
    const QSize size = dialog.size().expandedTo(dialog.sizeHint());
    const QPoint place = window.bottomRight() - room - QPoint(size.width(), size.height());
    dialog.move(std::max(place.x(), window.left()), std::max(place.y(), window.top()));
}

void EndEditStep(CEditMgr& session)
{
    session.History().StopMerging();
}

} // namespace orv
