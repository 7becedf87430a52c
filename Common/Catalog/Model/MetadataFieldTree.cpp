#include "Common/Catalog/Model/MetadataFieldTree.h"

#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>

using Node = MetadataFieldTree::MetadataFieldTreeNode;

namespace {

bool IsHiddenPickerTag(METADATA_TAG tag)
{
    constexpr METADATA_TAG hidden[] = {16, 25, 29, 30, 33, 34, 35, 38, 39, 40, 41, 42, 43, 44, 103, 104};
    return std::ranges::count(hidden, tag) > 0;
}

void AddGroups(Node& parent, const MetadataFieldTree::Offers& offers)
{
    for (const FieldGroupInfo& group : GetMetadataGroups()) {
        if (group.parent != parent.group)
            continue;
        Node node{.group = group.group, .name = orv::Str(group.text)};
        node.path = parent.path.isEmpty() ? node.name : parent.path + QStringLiteral(": ") + node.name;
        for (const FieldInfo& field : GetMetadataFields())
            if (field.group == group.group && !IsHiddenPickerTag(field.tag) && offers(field))
                node.fields.push_back(&field);
        AddGroups(node, offers);
        if (!node.fields.empty() || !node.children.empty())
            parent.children.push_back(std::move(node));
    }
}

} // namespace

MetadataFieldTree::MetadataFieldTree(const Offers& offers)
{
    AddGroups(m_root, offers);
}

const Node* MetadataFieldTree::FindGroupNode(int group, const Node* start) const
{
    const Node& node = start ? *start : m_root;
    if (node.group == group)
        return &node;
    for (const Node& child : node.children)
        if (const Node* found = FindGroupNode(group, &child))
            return found;
    return nullptr;
}

const FieldInfo* MetadataFieldTree::FindField(int group, METADATA_TAG field) const
{
    const Node* const node = FindGroupNode(group);
    if (!node)
        return nullptr;
    const auto found = std::ranges::find(node->fields, field, &FieldInfo::tag);
    return found == node->fields.end() ? nullptr : *found;
}
