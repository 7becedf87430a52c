// What an exchange document holds: categories, keywords and pictures with their folders. The members are named after
// its elements.
#pragma once

#include <QString>
#include <QStringList>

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
using CXMLCollection = CXMLTreeNode;
using CXMLKeyword = CXMLTreeNode;

constexpr int32_t NotExchangedAttribute = 0x4;

struct CXMLAsset {
    QString Name{};
    QString Folder{}; // "<Local\0A1B2C3D>\Pictures\2026\", or what lies below "%MyDocuments%" and "%Desktop%"
    QString FileType{}, ImageType{};
    int32_t SortOrder = 0, CRC = 0;
    QString DBDate{}; // as FormatFileTime writes it
    QString Caption{}, Label{}, Author{}, Notes{};
    int32_t Rating = 0;
    QStringList Keywords{}, Categories{}, Collections{}; // paths with backslashes

    bool operator==(const CXMLAsset&) const = default;
};

struct CXMLFolderRoot {
    QString Name{}, DiscID{}, RootType{}, SysPath{}, DBRootPath{}, VolumeLabel{}, FileSystemType{}, PNPID{};

    bool operator==(const CXMLFolderRoot&) const = default;
};

struct CXMLORVDatabase {
    QString Version{}; // of the catalog's tables; others don't read it
    std::vector<CXMLKeyword> Keywords{};
    std::vector<CXMLCategory> Categories{};
    std::vector<CXMLCollection> Collections{};
    std::vector<CXMLAsset> Assets{};
    std::vector<CXMLFolderRoot> FolderRoots{};

    bool operator==(const CXMLORVDatabase&) const = default;
};
