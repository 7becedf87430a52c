// CKeptVersions: originals for a change that is a sitting of its own. The first one stays, and the edited picture that
// is replaced now goes to the trash.
#pragma once

#include "Common/Catalog/Model/COriginalsController.h"

class CKeptVersions final : public orv::IOriginalsController {
public:
    explicit CKeptVersions(COriginalsController& originals)
        : m_originals(originals)
    {
    }

    [[nodiscard]] bool KeepsOriginals() const override { return m_originals.KeepsOriginals(); }
    orv::Result<> KeepOriginal(const QString& path) override
    {
        return m_originals.KeepOriginal(path, COriginalsController::EarlierWork::ToTrash);
    }
    void OnReplaced(const QString& path) override { m_originals.OnReplaced(path); }
    orv::Result<> PutAside(const QString& path) override { return m_originals.PutAside(path); }

private:
    COriginalsController& m_originals;
};
