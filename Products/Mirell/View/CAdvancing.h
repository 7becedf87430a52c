// CAdvancing: the View window goes on by itself, or hands its listing to the slide show.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QTimer>

class CViewMode;

class CAdvancing final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CAdvancing(IViewerHost& host);

    void SetPlayKind(StepKind kind) { m_playKind = kind; } // for this window only
    void Start();
    void Stop();

    void OnActive(bool /*isActive*/) override { Stop(); }

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void TakeCommands();
    [[nodiscard]] StepKind GetPlayKind() const;
    [[nodiscard]] bool Wraps() const;
    void CountFromNow(); // if the picture can be seen
    void Advance();

    CViewMode& m_mode;
    std::optional<StepKind> m_playKind; // instead of the one of the settings
    QTimer m_timer;
    bool m_isAdvancing = false, m_isPaused = false;
};
