#include "Common/Catalog/Model/CDevelopedMarks.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CEditedMarks.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/DevelopState.h"
#include "Common/Metadata/CRegions.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"

namespace {

// Who copies the original back does so without the catalog. That reads the faces again that the file names; if there
// are none, it still has all of them where the settings have put them.
bool AreFacesReadAgain(const IDirEntry& picture)
{
    std::vector<CDBFaceRec> faces;
    CDatabaseAccess* const database = picture.GetDataManager()->GetDatabase();
    const auto file = ReadFileMetadata(picture.GetPath());
    if (!file || !database
        || database->Insist(CDatabaseRequestManager::GetAssetFaceList, picture.GetAssetID(LoadMode::Catalog), faces)
            != CatalogResult::Done)
        return false;
    const OrvMetadata own = (*file)->GetOwn();
    const OrvMetadataItem *const ours = own.FindItem(OwnKey::Regions),
                                 *const others = own.FindItem(OwnKey::ForeignRegions);
    CRegions regions = ours ? CRegions::Parse(ours->GetText(), CRegions::Kind::Own)
        : others            ? CRegions::Parse(others->GetText(), CRegions::Kind::Foreign)
                            : CRegions();
    if (!ours)
        regions.Turn((*file)->GetExif().GetInteger(ExifTag::Orientation, 1));
    return std::ranges::any_of(regions.regions, [&](const FaceRegion& region) {
        return std::ranges::any_of(faces, [&](const CDBFaceRec& face) { // that one counts from the bottom
            return std::hypot(region.x - face.display.x, 1 - region.y - region.height - face.display.y) < 0.01;
        });
    });
}

} // namespace

QSize GetUndevelopedSize(const IDirEntry& picture)
{
    const auto original = picture.GetOriginalImage();
    return orv::GetUndevelopedSize(original ? *original : *orv::OpenImageShared(picture.GetPath()));
}

CDevelopedMarks::CDevelopedMarks(
    const DirEntryRefCountPtr& picture, const QString& before, const QString& now, bool isRestored)
    : m_picture(picture)
    , m_move(orv::ReadDevelopGeometry(before), orv::ReadDevelopGeometry(now), {})
    , m_toOriginal(m_move)
    , m_toBefore(m_move)
    , m_toNow(m_move)
    , m_leftFaces(m_move)
{
    const auto known = picture->CanSave() || isRestored ? CEditedMarks::GetMove(*picture) : QTransform();
    const bool isOriginal = !known && HasOriginalPixels(picture->GetPath()); // whatever its settings say
    const auto ours = known || isOriginal ? std::nullopt : GetLastEdit(picture->GetPath());
    const QTransform edited = ours ? ours->move : known.value_or(QTransform());
    const orv::DevelopGeometry none = orv::ReadDevelopGeometry({}), stored = orv::ReadDevelopGeometry(before),
                               first = isOriginal ? none : stored, last = orv::ReadDevelopGeometry(now);
    m_areFacesLeft = first != stored && !AreFacesReadAgain(*picture);
    m_areCertain = known || isOriginal;
    m_areElsewhere = first != last || !edited.isIdentity();
    if (!m_areElsewhere && !m_areFacesLeft) // mostly: no file is opened for it
        return;
    const QSize size = isRestored
        ? orv::GetUndevelopedSize(*orv::OpenImageShared(COriginalsController::GetOriginalPath(picture->GetPath())))
        : GetUndevelopedSize(*picture);
    m_move = {first, last, size};
    m_leftFaces = {stored, last, size};
    m_toBefore = {none, first, size};
    m_toNow = {none, last, size};
    m_toOriginal = {first, none, size};
    const QSize developed = m_fileSize = m_move.GetSizeBefore();
    if (edited.isIdentity())
        return;
    m_fileSize = ours ? ours->size : orv::GetUndevelopedSize(*orv::OpenImageShared(picture->GetPath()));
    m_toDeveloped = QTransform::fromScale(1.0 / m_fileSize.width(), 1.0 / m_fileSize.height()) * edited.inverted()
        * QTransform::fromScale(developed.width(), developed.height());
}

orv::Result<> CDevelopedMarks::KeepCutOff() const
{
    const QString path = m_picture->GetPath(), original = COriginalsController::GetOriginalPath(path);
    const auto file = m_areElsewhere && m_areCertain && COriginalsController::HasOriginal(path)
        ? ReadFileMetadata(path).value_or(nullptr)
        : nullptr;
    const auto kept = file ? ReadFileMetadata(original).value_or(nullptr) : nullptr;
    if (!kept)
        return {};
    CMetadataList cutOff = *orv::MoveRegions(file, m_fileSize, m_move.GetSizeBefore(), m_toDeveloped);
    orv::MoveRegions(
        cutOff, m_toOriginal, [this](const QRectF& place) { return !orv::IsInPicture(m_move.Map(place)); });
    const int orientation = kept->GetExif().GetInteger(ExifTag::Orientation, 1); // others mark it as it is stored
    const QSize size = m_toOriginal.GetSize();
    TurnForeignRegions(cutOff, cutOff.GetExif().GetInteger(ExifTag::Orientation, 1), size.width() > size.height());
    TurnForeignRegions(*kept, orientation, size.width() > size.height());
    if (!AddRegions(*kept, cutOff, size, true))
        return {};
    TurnForeignRegions(*kept, GetOrientationBack(orientation), size.height() > size.width());
    auto done = orv::SetReadOnly(original, false);
    if (done)
        done = RewriteFileMetadata(original, [&](const CMetadataList& list, const NativeMetadata&) {
            auto all = std::make_shared<CMetadataList>(list);
            all->Add(kept->FindItem(MetadataKind::Xmp));
            return all;
        });
    if (const auto isProtected = orv::SetReadOnly(original, true); !isProtected)
        qWarning("a kept original can be changed");
    return done ? done : KeepInTrash(path); // on a full disk, a smaller picture may still replace it
}

void CDevelopedMarks::Move(CMetadataList& list) const
{
    if (!m_areElsewhere || !list.HasKind(MetadataKind::Xmp)) // what was saved without its texts stays without
        return;
    const QSize developed = m_move.GetSizeBefore();
    list = *orv::MoveRegions(std::make_shared<const CMetadataList>(list), m_fileSize, developed, m_toDeveloped);
    orv::MoveRegions(list, m_move);
    const auto original = m_toBefore.IsNone() && m_toDeveloped.isIdentity() && m_fileSize == developed
        ? nullptr
        : ReadFileMetadata(COriginalsController::GetOriginalPath(m_picture->GetPath())).value_or(nullptr);
    if (!original)
        return;
    CMetadataList cutOff = *original;
    const auto toFile = [points = m_toDeveloped.inverted()](const QPointF& point) { return points.map(point); };
    orv::MoveRegions(cutOff, m_toNow, [&](const QRectF& place) {
        return !orv::IsInPicture(orv::MoveBox(m_toBefore.Map(place), developed, m_fileSize, toFile));
    });
    const QSize size = m_toNow.GetSize();
    const int orientation = list.GetExif().GetInteger(ExifTag::Orientation, 1); // others mark it as it is stored
    TurnForeignRegions(cutOff, cutOff.GetExif().GetInteger(ExifTag::Orientation, 1), size.width() > size.height());
    TurnForeignRegions(list, orientation, size.width() > size.height());
    AddRegions(list, cutOff, size);
    TurnForeignRegions(list, GetOrientationBack(orientation), size.height() > size.width());
}

void CDevelopedMarks::MoveFaces() const
{
    const auto work = m_picture->GetDataManager()->GetFaceWork();
    const auto toDeveloped = [this](const QPointF& point) { return m_toDeveloped.map(point); };
    if (work && m_areFacesLeft)
        work->OnPixelsMoved(m_picture, [&](const QRectF& place) { return m_leftFaces.Map(place); });
    else if (work && m_areElsewhere)
        work->OnPixelsMoved(m_picture, [&](const QRectF& place) {
            return m_move.Map(orv::MoveBox(place, m_fileSize, m_move.GetSizeBefore(), toDeveloped));
        });
}
