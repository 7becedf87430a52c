// CPreviewBar: the pane with the picture that has the focus in the file list; how it was taken and its tones when they
// are wanted.
//
// It takes its commands also while it isn't seen: its zoom holds, too, for the picture above the film strip.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/Observable.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CommandTarget.h"

class CInfoPalette;
class CPreviewCtrl;
class HistogramDisplay;
class IBrowser;
class QBoxLayout;

class CPreviewBar
    : public CMirellDockingControlBar
    , public CommandTarget
    , private orv::Observer {
    Q_OBJECT

public:
    explicit CPreviewBar(IBrowser& browser);
    ~CPreviewBar() override;

private:
    void OnFirstShow() override;
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void TakeCommands();
    void TogglePart(int part);
    [[nodiscard]] int GetRoomOf(int parts) const;
    void AskForRoom(Qt::Orientation orientation, int length);
    void OnOptionsChanged();
    void Arrange(); // the parts, as the options say
    void ShowHistogram();

    IBrowser& m_browser;
    CPreviewCtrl* m_preview = nullptr;
    CInfoPalette* m_palette = nullptr;
    HistogramDisplay* m_histogram = nullptr;
    QBoxLayout* m_parts = nullptr;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
