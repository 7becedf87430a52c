// CFaceCatalog: how this folder asks the catalog.
//
// Each request is tried again for some seconds while others hold what it needs. What changes the name on a face marks
// the pictures, since their files say something else from then on. Thumbnails are pixels here.
#pragma once

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Faces/FaceData.h"

class CFaceCatalog {
public:
    using Request = CDatabaseRequestManager;

    explicit CFaceCatalog(CDatabaseAccess& database)
        : m_database(database)
    {
    }

    // True when the catalog did it. For requests that may be repeated with what they have answered so far.
    template<class Ask, class... Arguments>
    bool Do(const Ask& request, Arguments&&... arguments) const
    {
        return m_database.Insist(request, arguments...) == CatalogResult::Done;
    }
    // For lists: they begin anew with each attempt.
    template<class Ask, class List, class... Arguments>
    bool Read(const Ask& request, List& list, const Arguments&... arguments) const
    {
        return m_database.Insist([&](CAssetDatabase* catalog) {
            list = {};
            return request(catalog, arguments..., list);
        }) == CatalogResult::Done;
    }
    [[nodiscard]] CDatabaseAccess& Database() const { return m_database; }

    // The pictures with these faces wait to be written. States that files don't keep are left out.
    void MarkDescriptors(const CDBIDVector& descriptorIDs) const;
    void MarkDescriptors(const std::vector<CDBDescriptorIDRPS>& descriptors) const;
    void MarkManualFaces(const std::vector<FaceID>& faceIDs) const;
    void MarkAssets(const std::vector<CDBFaceAssetRec>& faces) const;

    [[nodiscard]] orv::CDIBPtr GetFaceThumbnail(FaceID faceID) const; // empty: none
    [[nodiscard]] orv::CDIBPtr GetPersonThumbnail(PersonID personID) const;
    bool SetPersonThumbnail(PersonID personID, const orv::CDIBPtr& picture) const;

private:
    CDatabaseAccess& m_database;
};

// Fits it into 400 pixels a side, and encodes it. Without pixels the record stays without a picture.
void PutThumbnail(const orv::CDIBPtr& pixels, CDBThumbnailImage& thumbnail);
[[nodiscard]] orv::CDIBPtr FitPictureWithin(const orv::CDIBPtr& picture, int side = 400); // never enlarged

// What a file says of its faces depends on these; others are only kept in the catalog.
[[nodiscard]] constexpr bool IsEmbedded(FaceAssignment state)
{
    return state != FaceAssignment::NotAutomatic && state != FaceAssignment::Suggested;
}
// Both mean that a face has its name.
[[nodiscard]] constexpr bool NamesFace(FaceAssignment state)
{
    return state == FaceAssignment::ByUser || state == FaceAssignment::Automatic;
}
