// CHistogramBar: the pane with the tones of the picture that the View window shows.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/PictureView/Commands.h"

class HistogramDisplay;

namespace orv {
class CDIBPtr;
class COptions;
} // namespace orv

class CHistogramBar : public CMirellDockingControlBar {
    Q_OBJECT
public:
    CHistogramBar(orv::COptions& options, QWidget* frame, int controlId = Cmd::HistogramPane);
    ~CHistogramBar() override;

    void ShowPicture(const orv::CDIBPtr& picture); // counted by a worker

Q_SIGNALS:
    void Shown(); // wants the current picture

private:
    void OnFirstShow() override;
    void showEvent(QShowEvent* event) override;
    void ApplyChannels();

    orv::COptions& m_options;
    HistogramDisplay* m_display = nullptr;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
