// CViewerCaptions: header and footer, two lines of the person's own over the picture, with values of its file.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/SlideShow/Engine/SlideText.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QTimer>

class CViewerCaptions final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CViewerCaptions(IViewerHost& host);
    ~CViewerCaptions() override;
    void OnOptionsUpdated(uint64_t /*changes*/) override { Follow(); } // dates may be written in another way

private:
    class Overlay;

    void ChooseTexts();
    void Toggle();
    void Follow(); // the picture, once the person has stopped at one
    void Read();

    QPointer<Overlay> m_overlay; // when it is first wanted
    QTimer m_rests;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
