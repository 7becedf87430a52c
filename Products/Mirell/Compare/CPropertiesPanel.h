// CPropertiesPanel: more about the one picture that is shown: its properties, and below them its tones, the navigator
// or the magnifier.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Compare/ComparedTexts.h"

#include <QPointer>

class CCImageView;
class HistogramDisplay;

namespace mirell {
class CPropertyList;
}
namespace orv {
class COptions;
class ImageHistogram;
} // namespace orv

class CPropertiesPanel : public CMirellDockingControlBar {
    Q_OBJECT

public:
    CPropertiesPanel(CCImageView& view, orv::COptions& options, QWidget* frame);

    void ShowTexts(const ComparedTexts& texts);
    void ShowTones(const orv::ImageHistogram& histogram);
    void ApplyChannels();

Q_SIGNALS:
    void Shown(); // wants texts and tones

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void OnFirstShow() override;
    QWidget* MakeNavigator();
    QWidget* MakeMagnifier();

    CCImageView& m_view;
    orv::COptions& m_options;
    mirell::CPropertyList* m_list = nullptr;
    HistogramDisplay* m_histogram = nullptr;
};
