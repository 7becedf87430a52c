#include "Products/Mirell/People/CFacePictures.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/FaceEntries.h"
#include "Common/PImage/ToQImage.h"

namespace {

constexpr qsizetype MostBytes = 128 << 20;

// A face fills its square, a file's picture is seen whole.
QImage FitPicture(const QImage& image, CFacePictures::Kind kind, int side)
{
    if (image.isNull())
        return image;
    const bool isWhole = kind == CFacePictures::Kind::Picture;
    const QImage fitted = image.scaled(
        side, side, isWhole ? Qt::KeepAspectRatio : Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
    return (isWhole ? fitted : fitted.copy((fitted.width() - side) / 2, (fitted.height() - side) / 2, side, side))
        .convertToFormat(QImage::Format_RGB32);
}

} // namespace

CFacePictures::CFacePictures(CPeopleModeDocument& document, qreal devicePixelRatio)
    : m_document(document)
    , m_dataManager(document.GetDataManager())
    , m_people(document.People())
    , m_pixelRatio(devicePixelRatio)
    , m_pictures(MostBytes)
{
    m_faceListener = m_people->Faces().AddListener(
        {.faceBoxChanged =
                [this](const auto&, FaceID faceID, const orv::CDIBPtr& thumbnail, const auto&) {
                    Put({Kind::Face, faceID.value}, orv::ToQImage(thumbnail));
                },
            .thumbnailsMade =
                [this](const auto&, const std::vector<DBH_FaceIDFaceThumb>& faces) {
                    for (const DBH_FaceIDFaceThumb& face : faces)
                        Put({Kind::Face, face.faceID.value}, orv::ToQImage(face.thumbnail));
                }});
    m_personListener
        = m_people->Persons().AddListener({.thumbnailSet = [this](PersonID person, const orv::CDIBPtr& picture) {
              Put({Kind::Person, person.value}, orv::ToQImage(picture));
          }});
}

CFacePictures::~CFacePictures()
{
    m_port.Close();
    m_people->Faces().RemoveListener(m_faceListener);
    m_people->Persons().RemoveListener(m_personListener);
}

QImage CFacePictures::Find(const Key& key) const
{
    const std::lock_guard lock(m_lock);
    const QImage* const found = m_pictures.object(key);
    return found ? *found : QImage();
}

void CFacePictures::Load(const Key& key)
{
    {
        const std::lock_guard lock(m_lock);
        if (m_pictures.contains(key))
            return;
    }
    Put(key, Read(key));
}

void CFacePictures::ForgetWhatMayHaveChanged()
{
    const std::lock_guard lock(m_lock);
    for (const Key& key : m_pictures.keys())
        if (key.kind != Kind::Face || m_pictures.object(key)->isNull())
            m_pictures.remove(key);
}

// Who was named while the disk was full gets a picture now.
orv::CDIBPtr CFacePictures::ReadPerson(CDatabaseAccess& database, PersonID person)
{
    if (const orv::CDIBPtr picture = m_people->Persons().GetPersonThumbnail(person))
        return picture;
    using Request = CDatabaseRequestManager;
    const CFaceCatalog catalog(database);
    const Request::WhichFaces named{.personID = person, .links = SearchFlag::ConfirmedLinks};
    std::vector<CDBFaceAssetRec> faces;
    if (catalog.Read(Request::GetPersonFaceAssetList, faces, named))
        for (const CDBFaceAssetRec& face : faces)
            if (const orv::CDIBPtr picture = catalog.GetFaceThumbnail(face.faceID)) {
                m_people->Persons().SetPersonThumbnail(person, picture);
                return picture;
            }
    return {};
}

QImage CFacePictures::Read(const Key& key)
{
    CDatabaseAccess* const database = m_dataManager.GetDatabase();
    if (!database)
        return {};
    if (key.kind == Kind::Person)
        return orv::ToQImage(ReadPerson(*database, {key.id}));
    if (key.kind == Kind::Picture) {
        CDBThumbnailRec thumbnail;
        return database->Do(CDatabaseRequestManager::GetThumbnailInfo, 1, key.id, thumbnail)
            ? QImage::fromData(thumbnail.THUMBNAIL)
            : QImage();
    }
    const QImage face = orv::ToQImage(CFaceCatalog(*database).GetFaceThumbnail(FaceID{key.id}));
    if (face.isNull())
        if (const DirEntryRefCountPtr entry = FindEntryOfAsset(m_dataManager, key.assetID))
            m_people->Thumbnails().AddPriorityJob(entry);
    return face;
}

void CFacePictures::Put(const Key& key, QImage picture)
{
    picture = FitPicture(picture, key.kind, qRound(Side * m_pixelRatio));
    picture.setDevicePixelRatio(m_pixelRatio);
    {
        const std::lock_guard lock(m_lock);
        m_pictures.insert(key, new QImage(picture), std::max<qsizetype>(picture.sizeInBytes(), 100));
    }
    if (!picture.isNull())
        TellArrival();
}

void CFacePictures::TellArrival()
{
    if (!m_isTold.exchange(true))
        m_port.Post([this] {
            m_isTold = false;
            Q_EMIT Arrived();
        });
}
