// CLayerThumbnails: small pictures of the layers and their masks. They are made on a worker once the pixels have
// come to rest; until then a layer keeps the one it had.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/ZozuDez/Layers/LayerFacts.h"

#include <QImage>
#include <QTimer>

#include <map>

namespace orv {

class CEMMultiLayerManager;
class IEditFiles;

class CLayerThumbnails : public QObject {
    Q_OBJECT

public:
    CLayerThumbnails(const CEMMultiLayerManager& document, const IEditFiles& files);

    void Follow(const StackFacts& stack);
    [[nodiscard]] QImage Get(uint64_t layer, EditTarget target) const; // null: not yet

Q_SIGNALS:
    void Arrived();

private:
    using Key = std::pair<uint64_t, EditTarget>;
    struct Made {
        uint64_t stamp = 0;
        QImage picture;
    };
    void MakeMissing();

    const CEMMultiLayerManager& m_document;
    const IEditFiles& m_files;        // knows the colours
    std::map<Key, uint64_t> m_wanted; // their stamps
    std::map<Key, Made> m_made;
    QTimer m_rest;
    CancellableTaskRunner m_runner; // last: its tasks post to this object
};

} // namespace orv
