// CStreetTiles: tiles of a street map that a server on the network has, as its rules want them asked for: by name, two
// at a time, only what is seen, and never again within a week.
//
// Nothing is asked before the first wish. Asking, keeping and decoding happen on a thread of their own.
#pragma once

#include "Products/Mirell/GeoTag/CMapTiles.h"

#include <QThread>

class CTileFetcher;

class CStreetTiles : public CMapTiles {
    Q_OBJECT

public:
    CStreetTiles();
    ~CStreetTiles() override;

    void SetAddress(const QString& address); // with {z}, {x} and {y}; what another one had is forgotten
    void Want(const std::vector<MapTile>& tiles) override;
    [[nodiscard]] const QString& GetProblem() const { return m_problem; } // a sentence, while the server doesn't answer

private:
    QString m_address, m_problem;
    std::vector<MapTile> m_missing;
    orv::UiPort m_port{this};
    QThread m_thread;
    CTileFetcher* m_fetcher = nullptr; // lives on the thread
};
