// CMetadataClipboard: metadata of one picture, to be pasted onto others. One for all windows; their thread only.
#pragma once

#include "Products/Mirell/Properties/FieldEdit.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <optional>

class QWidget;

class CMetadataClipboard {
public:
    struct Parts {
        bool iptc = true;
        bool catalog = true;
        bool position = true; // of EXIF only what doesn't belong to the camera
    };
    // Asks which parts; nothing when it was cancelled. Parts that the picture doesn't have can't be chosen.
    [[nodiscard]] static std::optional<Parts> AskForParts(QWidget* owner, const MergedValueMap& values);
    [[nodiscard]] static std::vector<METADATA_TAG> GetTags();

    [[nodiscard]] static CMetadataClipboard& Get();

    void Copy(const MergedValueMap& values, Parts parts); // of one picture
    [[nodiscard]] bool HasContent() const { return !m_edits.empty(); }
    [[nodiscard]] const std::vector<FieldEdit>& GetEdits() const { return m_edits; }

private:
    std::vector<FieldEdit> m_edits;
};
