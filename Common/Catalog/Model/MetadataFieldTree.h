// MetadataFieldTree: the metadata fields that a dialog offers, in their groups. A value.
//
// A group without any of them, in it or below it, is left out. What the program keeps for itself is never offered.
#pragma once

#include "Common/Metadata/Fields.h"

#include <QString>

#include <functional>
#include <vector>

class MetadataFieldTree {
public:
    struct MetadataFieldTreeNode {
        int group = 0; // the root's
        QString name = {};
        QString path = {}; // "EXIF: Camera"
        std::vector<const FieldInfo*> fields = {};
        std::vector<MetadataFieldTreeNode> children = {};
    };

    using Offers = std::function<bool(const FieldInfo&)>;
    explicit MetadataFieldTree(const Offers& offers);

    [[nodiscard]] const MetadataFieldTreeNode& GetRoot() const { return m_root; }

    // Null for what isn't offered.
    [[nodiscard]] const MetadataFieldTreeNode* FindGroupNode(
        int group, const MetadataFieldTreeNode* start = nullptr) const;
    [[nodiscard]] const FieldInfo* FindField(int group, METADATA_TAG field) const;

private:
    MetadataFieldTreeNode m_root;
};
