#include "Common/Metadata/OrvMetadata.h"

#include <algorithm>

const OrvMetadataItem* OrvMetadata::FindItem(OwnKey key) const
{
    const auto found
        = std::find_if(m_items.begin(), m_items.end(), [key](const OrvMetadataItem& item) { return item.key == key; });
    return found == m_items.end() ? nullptr : &*found;
}

void OrvMetadata::Set(OwnKey key, QStringList texts)
{
    Remove(key);
    const auto place
        = std::find_if(m_items.begin(), m_items.end(), [key](const OrvMetadataItem& item) { return item.key > key; });
    m_items.insert(place, {key, std::move(texts)});
}

void OrvMetadata::Remove(OwnKey key)
{
    std::erase_if(m_items, [key](const OrvMetadataItem& item) { return item.key == key; });
}
