// CViewFilms: plays the films and sounds of the listing, in the place of their still picture.
#pragma once

#include "Common/Utils/Observable.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

class CPlugInView;
class CViewMode;

class CViewFilms final
    : public CViewerFeature
    , private orv::Observer {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CViewFilms(IViewerHost& host);
    ~CViewFilms() override;

    [[nodiscard]] bool IsPlaying() const;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void TakeCommands();
    void Follow();                     // the current entry
    [[nodiscard]] CPlugInView& Film(); // made for the first one
    [[nodiscard]] bool HasFilm() const;

    CViewMode& m_mode;
    CPlugInView* m_film = nullptr; // the picture's widget owns it
    bool m_isAway = false;         // another mode or a slide show is seen
};
