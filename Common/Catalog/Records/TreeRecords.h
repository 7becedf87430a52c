// Records of the trees in which people sort their pictures: categories, collections and keywords.
//
// A node names its parent in PRNT_ID, 0 for a top node. Category and collection trees have a root record, too.
#pragma once

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Records/CollectionClass.h"

struct CDBCategoryRootRec {
    int64_t CAT_ROOTID = 0;
    QString NAME{};
    int32_t ICON_ID = 0;
    FileTime TS{};
};

struct CDBCategoryRec {
    int64_t CAT_ID = 0;
    int64_t CAT_ROOTID = 0;
    int64_t PRNT_ID = 0;
    QString NAME{};
    int32_t ATTRIBS = 0;
    FileTime TS{};
};

struct CDBCollectionRootRec {
    int64_t CLR_ROOTID = 0;
    QString NAME{};
    FileTime TS{};
};

constexpr int32_t HasOwnOrderAttribute = 0x08; // of a category or collection: people put its pictures in order

namespace CollectionAttribute {
enum : int32_t {
    Permanent = 0x01, // can't be deleted
    Smart = 0x10,     // its assets follow from rules, see CDBCollectionQueryRec
    Target = 0x20,    // new pictures go into it without a question
    Set = 0x40,       // holds collections
};
}

struct CDBCollectionRec {
    int64_t COL_ID = 0;
    int64_t CLR_ROOTID = 0;
    int64_t PRNT_ID = 0;
    QString NAME{};
    int32_t ATTRIBS = 0;
    int32_t ICON_ID = 0;
    FileTime TS{};
};

struct CDBKeywordRec {
    int64_t KW_ID = 0;
    int64_t PRNT_ID = 0;
    QString NAME{};
    int32_t ATTRIBS = 0;
    FileTime TS{};
};

// A node and all below it, parents before their children.
using CDBCategoryTree = CollectionClass<CDBCategoryRec>;
using CDBCollectionTree = CollectionClass<CDBCollectionRec>;
using CDBKeywordTree = CollectionClass<CDBKeywordRec>;

// One asset in one category, collection or keyword.
struct CDBAssetLinkRec {
    int64_t ID = 0;
    int64_t ASSET_ID = 0;
    int64_t OwnerID = 0; // CAT_ID, COL_ID or KW_ID
    int32_t SORT_ORDER = 0;
    FileTime TS{};
};
using CDBJoinCategoryAssetRec = CDBAssetLinkRec;
using CDBCollectionAssetRec = CDBAssetLinkRec;
using CDBJoinKeywordAssetRec = CDBAssetLinkRec;

// How many of some selected assets a node holds; nodes that hold none are left out.
enum class LinkStatus : int32_t { Some = 1, All = 2 };
