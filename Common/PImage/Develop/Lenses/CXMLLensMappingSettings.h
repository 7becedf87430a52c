// CXMLLensMappingSettings: the profiles that the person has chosen for cameras and lenses whose names the database
// doesn't know, or which are always to be corrected. Any thread but the window's.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Metadata/ShotInfo.h"

#include <mutex>
#include <optional>
#include <vector>

namespace orv {

struct CDevelopLensDistortionParams;

struct LensProfileMapping {
    struct Key {
        QString imageType, maker, model, lens; // as the pictures tell

        [[nodiscard]] static Key Of(const ShotInfo& shot);
        bool operator==(const Key&) const = default;
    };
    Key key;
    QString profileMaker = {}, profileModel = {}, profileLens = {}, lensDisplay = {};
    bool useAutoTCA = false, autoApply = false;

    static constexpr int s_columnCount = 10;
    [[nodiscard]] QString GetColumnText(int column) const; // in the order of the members
    bool operator==(const LensProfileMapping&) const = default;
};

class CXMLLensMappingSettings {
public:
    [[nodiscard]] static CXMLLensMappingSettings& GetInstance();
    explicit CXMLLensMappingSettings(QString path);

    // After a failure nothing has changed.
    Result<> AddMapping(const LensProfileMapping& mapping); // replaces that of the same key
    Result<> RemoveMapping(const LensProfileMapping::Key& key);

    [[nodiscard]] std::optional<LensProfileMapping> GetMapping(const LensProfileMapping::Key& key) const;
    [[nodiscard]] std::vector<LensProfileMapping> GetAllMappings() const;

private:
    Result<> Change(const LensProfileMapping::Key& key, const LensProfileMapping* mapping);

    const QString m_path;
    mutable std::mutex m_lock; // guards the two below
    std::vector<LensProfileMapping> m_mappings;
    bool m_isUnreadable = false; // the file; it is put aside before another takes its name
};

// Fills the group for one picture: the names from the person's mapping, else from the camera unless the group corrects
// by a chosen lens already; and, when it corrects by profile, the formulas for this picture's focal length.
void ApplyLensProfileDefaults(const ShotInfo& shot, CDevelopLensDistortionParams& group,
    const CXMLLensMappingSettings& mappings = CXMLLensMappingSettings::GetInstance());

} // namespace orv
