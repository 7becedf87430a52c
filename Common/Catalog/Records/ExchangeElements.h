// Categories and keywords as an exchange document has them.
#pragma once

#include <QString>

#include <cstdint>
#include <vector>

struct CXMLTreeNode {
    QString Name{};
    int32_t Attributes = 0;
    QString NewName{};  // not empty: whoever imports it renames the node
    int32_t IconID = 0; // of a top category
    std::vector<CXMLTreeNode> children{};

    bool operator==(const CXMLTreeNode&) const = default;
};
using CXMLCategory = CXMLTreeNode;
using CXMLKeyword = CXMLTreeNode;

constexpr int32_t NotExchangedAttribute = 0x4;
