// A record whose name another picture has got waits as "x~12.jpg" for its file; 12 is its ASSET_ID.
#pragma once

#include "Common/Catalog/Records/CDBAssetRec.h"

// People have said something that only the catalog knows. Needs ORVDBUPOFF and TAGGED.
[[nodiscard]] inline bool HoldsWork(const CDBAssetRec& record)
{
    return record.ORVDBUPOFF == TriState::Yes || record.TAGGED == TriState::Yes;
}

[[nodiscard]] inline QString GetWaitingName(const QString& name, int64_t assetID)
{
    const qsizetype dot = name.lastIndexOf(u'.');
    return QString(name).insert(dot < 0 ? name.size() : dot, u'~' + QString::number(assetID));
}

// That of its file
[[nodiscard]] inline QString GetFileName(const CDBAssetRec& record)
{
    const QString added = u'~' + QString::number(record.ASSET_ID);
    const qsizetype at = record.ASSET_ID > 0 ? record.NAME.lastIndexOf(added) : -1;
    return at < 0 ? record.NAME : QString(record.NAME).remove(at, added.size());
}
