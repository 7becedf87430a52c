// CORVCFilePage: what the description of one page of a layered file says (docs/orvc.md).
#pragma once

#include "Common/LayerEngine/DocumentState.h"

namespace orv {

class CXMLNode;

enum class ORVCResult {
    Ok = 0,
    OlderForm = 1, // of the descriptions
    TooNew = 2,
    UnknownPage = 3, // or an unknown kind of adjustment
    CantBuild = 4,   // the pages don't fit together, or there is no memory
    MissingProperties = 5,
    Damaged = 6,
};

struct CORVCFilePage {
    enum class Type { Root, RGBImage, Mask, Text, AdjustmentLayer };
    static constexpr QStringView ElementName = u"ORVCPageProperties";

    Type type = Type::RGBImage;

    // Of the root
    QString applicationName, applicationVersion;
    std::vector<Guideline> guidelines;
    bool isGrey = false; // though partly clear, for which there is no grey format

    // Of the others; a mask page has only the position and the mask's properties
    int position = 0;
    LayerProperties layer;
    QTransform transform;

    CXMLNode* Save(CXMLNode& parent) const;
    [[nodiscard]] ORVCResult Load(const CXMLNode& element);
};

} // namespace orv
