#include "Common/Faces/CFaceCatalog.h"

#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"

#include <QBuffer>

namespace {

constexpr int JpegQuality = 90;
constexpr int AsPng = -1; // stored in place of a quality

orv::CDIBPtr Decode(const CDBThumbnailImage& thumbnail)
{
    const QImage image = QImage::fromData(thumbnail.THUMBNAIL);
    return image.isNull() ? orv::CDIBPtr() : orv::FromQImage(image);
}

} // namespace

orv::CDIBPtr FitPictureWithin(const orv::CDIBPtr& picture, int side)
{
    if (!picture || (picture->GetWidth() <= side && picture->GetHeight() <= side))
        return picture;
    const QSize size = picture->GetSize().scaled(side, side, Qt::KeepAspectRatio).expandedTo({1, 1});
    return orv::IP_Resize(picture, size, orv::ResizeKind::Average);
}

void PutThumbnail(const orv::CDIBPtr& pixels, CDBThumbnailImage& thumbnail)
{
    const orv::CDIBPtr fitted = FitPictureWithin(pixels);
    if (!fitted || fitted->Is16BitPerChannel())
        return;
    QBuffer buffer(&thumbnail.THUMBNAIL);
    if (!orv::ToQImage(fitted).save(&buffer, fitted->HasAlpha() ? "PNG" : "JPG", fitted->HasAlpha() ? -1 : JpegQuality))
        return thumbnail.THUMBNAIL.clear();
    thumbnail.WIDTH = fitted->GetWidth();
    thumbnail.HEIGHT = fitted->GetHeight();
    thumbnail.QUALITY = fitted->HasAlpha() ? AsPng : JpegQuality;
}

void CFaceCatalog::MarkDescriptors(const CDBIDVector& descriptorIDs) const
{
    CDBIDVector assetIDs;
    if (!descriptorIDs.IsEmpty()
        && !(Read(Request::GetAssetIDsForFaceDescriptorIDs, assetIDs, descriptorIDs)
            && m_database.SetFaceEntriesChanged(assetIDs)))
        qWarning("files won't learn of a changed name until it changes again");
}

void CFaceCatalog::MarkDescriptors(const std::vector<CDBDescriptorIDRPS>& descriptors) const
{
    CDBIDVector descriptorIDs;
    for (const CDBDescriptorIDRPS& descriptor : descriptors)
        if (IsEmbedded(descriptor.state))
            descriptorIDs.Add(descriptor.descriptorID);
    MarkDescriptors(descriptorIDs);
}

void CFaceCatalog::MarkManualFaces(const std::vector<FaceID>& faceIDs) const
{
    CDBIDVector assetIDs;
    if (!faceIDs.empty()
        && !(
            Read(Request::GetValidAssetIDsForFaceIDs, assetIDs, faceIDs) && m_database.SetFaceEntriesChanged(assetIDs)))
        qWarning("files won't learn of a changed name until it changes again");
}

void CFaceCatalog::MarkAssets(const std::vector<CDBFaceAssetRec>& faces) const
{
    CDBIDVector assetIDs;
    std::unordered_set<int64_t> known;
    for (const CDBFaceAssetRec& face : faces)
        if (known.insert(face.assetID).second)
            assetIDs.Add(face.assetID);
    if (!m_database.SetFaceEntriesChanged(assetIDs))
        qWarning("files won't learn of a changed name until it changes again");
}

orv::CDIBPtr CFaceCatalog::GetFaceThumbnail(FaceID faceID) const
{
    CDBFaceThumbnailRec thumbnail;
    return faceID.value != 0 && Do(Request::GetFaceThumbnail, faceID, thumbnail) ? Decode(thumbnail) : orv::CDIBPtr();
}

orv::CDIBPtr CFaceCatalog::GetPersonThumbnail(PersonID personID) const
{
    CDBPersonThumbnailRec thumbnail;
    return personID.value != 0 && Do(Request::GetPersonThumbnailInfo, personID, thumbnail) ? Decode(thumbnail)
                                                                                           : orv::CDIBPtr();
}

bool CFaceCatalog::SetPersonThumbnail(PersonID personID, const orv::CDIBPtr& picture) const
{
    CDBPersonThumbnailRec thumbnail;
    thumbnail.PERSON_ID = personID.value;
    PutThumbnail(picture, thumbnail);
    return !thumbnail.THUMBNAIL.isEmpty() && Do(Request::SetPersonThumbnailInfo, thumbnail);
}
