// Controls whose every change goes into the document at once. A drag is one step of the history.
#pragma once

#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"

namespace orv {

class CEditMgr;

using SliderRow = CMirellSpinControlAndSlider;

[[nodiscard]] SliderRow* MakeLiveSlider(CEditMgr& session, const QString& caption, const SliderRow::Range& range,
    const std::function<void(double)>& apply, SliderRow::Style style = SliderRow::Style::Row);

// Leaves alone a number that is being typed.
void ShowValue(SliderRow& row, double value);

// A label in the column of the sliders' captions, and fields that share the rest.
[[nodiscard]] QWidget* MakeLabelledRow(const QString& label, std::initializer_list<QWidget*> fields);

// A dialog whose changes are seen in the picture opens in the lower right corner of its window, not over the middle.
void PlaceBesidePicture(QWidget& dialog);

// What is changed from now on is another step.
void EndEditStep(CEditMgr& session);

} // namespace orv
