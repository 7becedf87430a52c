#include "Common/Catalog/Model/CDevelopedMarks.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Metadata/CRegions.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"

QSize GetUndevelopedSize(const IDirEntry& picture)
{
    const auto original = picture.GetOriginalImage();
    return orv::GetUndevelopedSize(original ? *original : *orv::OpenImageShared(picture.GetPath()));
}

CDevelopedMarks::CDevelopedMarks(const DirEntryRefCountPtr& picture, const QString& before, const QString& now)
    : m_picture(picture)
    , m_move(orv::ReadDevelopGeometry(before), orv::ReadDevelopGeometry(now), {})
    , m_toBefore(m_move)
    , m_toNow(m_move)
{
    if (m_move.IsNone()) // mostly: no file is opened for it
        return;
    const orv::DevelopGeometry none = orv::ReadDevelopGeometry({}), first = orv::ReadDevelopGeometry(before),
                               last = orv::ReadDevelopGeometry(now);
    const QSize size = GetUndevelopedSize(*picture);
    m_move = {first, last, size};
    m_toBefore = {none, first, size};
    m_toNow = {none, last, size};
}

void CDevelopedMarks::Move(CMetadataList& list) const
{
    if (!AreElsewhere())
        return;
    orv::MoveRegions(list, m_move);
    const auto original = m_toBefore.IsNone()
        ? nullptr
        : ReadFileMetadata(COriginalsController::GetOriginalPath(m_picture->GetPath())).value_or(nullptr);
    if (!original)
        return;
    CMetadataList cutOff = *original;
    orv::MoveRegions(cutOff, m_toNow, [this](const QRectF& place) { return !orv::IsInPicture(m_toBefore.Map(place)); });
    TurnForeignRegions(cutOff, cutOff.GetExif().GetInteger(ExifTag::Orientation, 1),
        m_toNow.GetSize().width() > m_toNow.GetSize().height());
    AddRegions(list, cutOff, m_toNow.GetSize());
}

void CDevelopedMarks::MoveFaces() const
{
    if (const auto work = m_picture->GetDataManager()->GetFaceWork(); work && AreElsewhere())
        work->OnPictureDeveloped(m_picture, m_move);
}
