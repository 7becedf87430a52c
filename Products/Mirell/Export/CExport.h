// CExport: copies of pictures, one for each of its settings. It never replaces anything.
//
//     CExport job(entries, settings);
//     changes = job.PerformExport(frame, dataManager);
#pragma once

#include "Products/Mirell/Batch/Pipeline/BatchJob.h"
#include "Products/Mirell/Export/CExportSettings.h"
#include "Products/Mirell/Shell/Broadcasts.h"

namespace orv {
class CBrowserOptions;
}

class CExport {
public:
    CExport(CDirRefTable pictures, std::vector<CExportSettings> settings)
        : m_pictures(std::move(pictures))
        , m_settings(std::move(settings))
    {
    }

    // Of pictures that don't say what their colours mean; a file. Without it they have the usual ones.
    void SetInputProfile(const QString& path) { m_inputProfile = path; }
    void SetPage(int page) { m_page = page; } // of the only picture
    // Of the only picture, as it is open in a window.
    void SetPixels(const orv::CDIBPtr& pixels, int page, const QByteArray& profile,
        std::shared_ptr<const CMetadataList> metadata = {}, // for the case that its file has gone
        MoveMetadata moveMarks = {})                        // see BatchJob
    {
        m_pixels = pixels;
        m_page = page;
        m_profile = profile;
        m_metadata = std::move(metadata);
        m_moveMarks = std::move(moveMarks);
    }

    [[nodiscard]] BatchJob MakeJob() const;
    // With progress and a log of what went wrong. The caller tells the windows of the new files.
    FileChanges PerformExport(QWidget* owner, CDataManager& dataManager) const;

private:
    CDirRefTable m_pictures;
    std::vector<CExportSettings> m_settings;
    QString m_inputProfile;
    orv::CDIBPtr m_pixels;
    QByteArray m_profile;
    std::shared_ptr<const CMetadataList> m_metadata;
    MoveMetadata m_moveMarks;
    int m_page = 0;
};
