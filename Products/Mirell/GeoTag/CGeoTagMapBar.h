// CGeoTagMapBar: the content of the map's pane: its buttons, what waits to be saved, and the map.
//
// It follows the window's listing as long as it is seen, and catches up when it is seen again.
#pragma once

#include "Common/Utils/Observable.h"
#include "Products/Mirell/GeoTag/CGeoTagMap.h"

class QLabel;

class CGeoTagMapBar
    : public QWidget
    , private orv::Observer {
    Q_OBJECT

public:
    explicit CGeoTagMapBar(IBrowser& browser);
    ~CGeoTagMapBar() override;

    using Fit = CGeoTagController::Fit;
    [[nodiscard]] CGeoTagMap& Map() { return *m_map; }
    void OnListingChanged(Fit fit); // Yes: it is another one
    bool MayClose();                // asks when something isn't saved

protected:
    void showEvent(QShowEvent* event) override;

private:
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    QWidget* MakeButtons();
    QWidget* MakeUnsavedLine();
    void ShowUnsaved();

    IBrowser& m_browser;
    CGeoTagMap* m_map;
    QWidget* m_unsaved;
    QLabel* m_unsavedText;
    std::optional<Fit> m_pending = Fit::Yes; // until it is seen
    QTimer m_settles;                        // once for many changed files
};
