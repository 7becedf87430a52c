// CKeptVersions: originals for a change that is a sitting of its own. The first one stays, and the edited picture that
// is replaced now goes to the trash, as Edit does with the version that it opened.
//
// Where there is no trash, or too little room, the change goes on without.
#pragma once

#include "Common/RImage/ImageSaver.h"

#include <atomic>

class CKeptVersions final : public orv::IOriginalsController {
public:
    // `allBytes`: how large the pictures are that are going to be changed. Their originals and new files go first.
    explicit CKeptVersions(orv::IOriginalsController& originals, uint64_t allBytes = 0)
        : m_originals(originals)
        , m_allBytes(allBytes)
    {
    }

    // Several threads may call these.
    [[nodiscard]] bool KeepsOriginals() const override { return m_originals.KeepsOriginals(); }
    orv::Result<> KeepOriginal(const QString& path) override;
    void OnReplaced(const QString& path) override;
    orv::Result<> PutAside(const QString& path) override { return m_originals.PutAside(path); }

private:
    [[nodiscard]] uint64_t EstimateRest() const;

    orv::IOriginalsController& m_originals;
    const uint64_t m_allBytes;
    std::atomic<uint64_t> m_replacedBytes = 0, m_writtenBytes = 0;
};
