// COnlineMetadataXml: what the catalog knows of a picture, as a text that travels with it through the online storage.
//
// Any thread but the window's.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

class COnlineMetadataXml {
public:
    enum class Ratings { FiveIsBest, OneIsBest }; // as the service counts them

    explicit COnlineMetadataXml(Ratings ratings)
        : m_ratings(ratings)
    {
    }

    // Nothing while the catalog can't be read.
    [[nodiscard]] std::optional<QString> Write(const IDirEntry& entry) const;
    // Into the catalog; the file stays as it is. False for another kind of text, and when the catalog doesn't take it.
    // Single values that can't be read are passed over.
    [[nodiscard]] bool Apply(const QString& text, const DirEntryRefCountPtr& entry) const;

private:
    [[nodiscard]] int Convert(int rating) const { return m_ratings == Ratings::FiveIsBest ? rating : 6 - rating; }

    Ratings m_ratings;
};
