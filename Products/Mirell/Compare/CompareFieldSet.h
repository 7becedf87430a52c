// CompareFieldSet: what is told about a compared picture, in one of three places.
#pragma once

#include <QString>

namespace orv {
class CCompareOptions;
}

struct CompareFieldSet {
    enum class Place { Caption, Thumbnail, Report };

    QString fields; // of the metadata: "<Camera:ISO><Image:Caption>"
    bool showFileName = true, showFileSize = true, showDimensions = true, showType = true, showDate = true;
    bool showFieldNames = false, showMetadata = true;

    [[nodiscard]] static CompareFieldSet Load(const orv::CCompareOptions& options, Place place);
    void Save(orv::CCompareOptions& options, Place place) const;
};
