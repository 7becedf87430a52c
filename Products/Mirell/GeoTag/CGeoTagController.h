// CGeoTagController: which pictures stand on the map and where, which of them people have moved, and what becomes of
// it.
//
// A move is only a wish until it is saved: the file keeps its place. Reading positions and forming clusters happens on
// workers; what was asked for last is shown last. User-interface thread only.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/GeoTag/CGeoEntityStore.h"

#include <QTimer>

#include <map>

class CGeoTagScript;
class IBrowser;

class CGeoTagController : public QObject {
    Q_OBJECT

public:
    CGeoTagController(IBrowser& browser, CGeoTagScript& script);
    ~CGeoTagController() override;

    enum class Fit { No, Yes };
    void ShowEntries(Fit fit); // those of the window's listing
    void OnFileSelectionChanged() { m_arranges.start(); }
    void FitMapToEntries(const CDirRefTable& entries); // those that have a place
    [[nodiscard]] const std::shared_ptr<const CGeoEntityStore>& GetStore() const { return m_store; } // null at first
    [[nodiscard]] bool HasOnlyUnplaced() const; // pictures are listed, and none of them has a place

    // Unsaved moves. An empty table means all of them.
    void PlaceFiles(const CDirRefTable& files, const GeoPosition& position);
    [[nodiscard]] int CountMoved() const;
    bool CommitLocations(const CDirRefTable& files = {}); // false when some weren't saved: the person was told why
    void DiscardMoves(const CDirRefTable& files = {});
    // Asks whether they shall be saved. Kept: they still wait, also because a file couldn't be written.
    enum class Unsaved { None, Refused, Kept };
    Unsaved ConfirmUnsavedMoves();

    void RemoveLocations(const CDirRefTable& files);
    void SelectEntityFiles(const CDirRefTable& files); // in the window's list
    void OnReverseGeocodeClicked();                    // the names of the place of what is selected

Q_SIGNALS:
    void Changed(); // markers or moves

private:
    struct Move {
        DirEntryRefCountPtr entry;
        GeoPosition position;
        int64_t assetID = 0;  // by which the picture is known when its drive comes back
        bool isAway = false;  // with its drive: it waits for that, and isn't shown
        bool isSaved = false; // it only stays until the positions have been read again
    };
    using Moves = std::map<uint32_t, Move>; // by the entry's unique id
    using Positions = std::shared_ptr<const std::vector<GeoEntity>>;

    void OnLoaded(const Positions& positions, const std::vector<uint32_t>& saved);
    void AskForLeftMoves(const CDirRefTable& left);
    void Arrange();
    [[nodiscard]] Moves GetMoves(const CDirRefTable& files) const; // that aren't saved
    void SaveUnasked();
    [[nodiscard]] CDirRefTable GetSelectedOnMap() const;
    [[nodiscard]] QWidget* Owner() const; // of questions

    IBrowser& m_browser;
    CGeoTagScript& m_script;
    Positions m_positions = std::make_shared<std::vector<GeoEntity>>(); // as the files have them
    Moves m_moves;
    std::shared_ptr<const CGeoEntityStore> m_store;
    bool m_hasPictures = false; // listed
    bool m_isLoading = false, m_loadsAgain = false;
    bool m_isOther = false; // the listing that is loaded now
    bool m_fitsWhenLoaded = false, m_isAsking = false;
    QTimer m_arranges; // once for many changes of the selection
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_loader, m_arranger, m_fitter;
};

[[nodiscard]] bool AskToRemoveLocations(QWidget* owner);
