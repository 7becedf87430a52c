// CRunOriginals: keeps originals for many threads. The person is asked once when that can't be done, not by each.
#pragma once

#include "Common/Catalog/Model/COriginalsController.h"

#include <mutex>

class CRunOriginals final : public orv::IOriginalsController {
public:
    explicit CRunOriginals(COriginalsController& originals)
        : m_originals(originals)
    {
    }

    [[nodiscard]] bool KeepsOriginals() const override { return m_originals.KeepsOriginals(); }
    orv::Result<> KeepOriginal(const QString& path) override
    {
        if (!KeepsOriginals() || COriginalsController::SaveOriginal(path))
            return {};
        const std::lock_guard lock(m_lock);
        if (m_refusal)
            return orv::Failure(m_refusal->message, m_refusal->code);
        const orv::Result<> kept = m_originals.KeepOriginal(path); // asks
        if (!kept)
            m_refusal = kept.error();
        return kept;
    }
    void OnReplaced(const QString& path) override { m_originals.OnReplaced(path); }
    orv::Result<> PutAside(const QString& path) override
    {
        const std::lock_guard lock(m_lock); // the trash numbers names
        return m_originals.PutAside(path);
    }

private:
    COriginalsController& m_originals;
    std::mutex m_lock; // guards what follows
    std::optional<orv::Error> m_refusal;
};
