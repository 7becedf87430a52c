// CPreviewBar: the pane with the picture that has the focus in the file list, and its tones when they are wanted.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

class CPreviewCtrl;
class HistogramDisplay;
class IBrowser;
class QBoxLayout;

class CPreviewBar : public CMirellDockingControlBar {
    Q_OBJECT

public:
    static constexpr int Id = 2006;
    explicit CPreviewBar(IBrowser& browser);
    ~CPreviewBar() override;

private:
    void OnFirstShow() override;
    void AddPartsMenu();
    void ShowChannelMenu(QPoint globalPosition);
    void Arrange(); // the parts, as the options say
    void ShowHistogram();

    IBrowser& m_browser;
    CPreviewCtrl* m_preview = nullptr;
    HistogramDisplay* m_histogram = nullptr;
    QBoxLayout* m_parts = nullptr;
    QList<QAction*> m_partActions;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
