#include "Common/Catalog/Model/CEditedMarks.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/DevelopState.h"
#include "Common/PImage/Develop/Geometry/CDevelopMove.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"

CEditedMarks::CEditedMarks(const DirEntryRefCountPtr& picture)
    : m_picture(picture->IsLink() ? picture->GetLinkTarget() : picture)
    , m_edited(m_picture ? GetMove(*m_picture) : QTransform())
{
    const auto ours = m_edited ? std::nullopt : GetLastEdit(m_picture->GetPath());
    if (!ours || HasOriginalPixels(m_picture->GetPath()))
        return;
    const QSize now = orv::GetUndevelopedSize(*orv::OpenImageShared(m_picture->GetPath()));
    if (now == ours->size) // others have only retouched it
        m_edited = ours->move;
}

std::optional<QTransform> CEditedMarks::GetMove(const IDirEntry& picture)
{
    const bool isEdited = picture.CanSave() ? CImageProxyUtil::HasEdits(picture)
                                            : COriginalsController::HasOriginal(picture.GetPath()); // a layered one
    return isEdited ? GetEditedMove(picture.GetPath()) : QTransform();
}

void CEditedMarks::Move(QSize before, QSize now, const QTransform& points) const
{
    if (!m_picture || before.isEmpty() || now.isEmpty())
        return;
    const QTransform places = QTransform::fromScale(before.width(), before.height()) * points
        * QTransform::fromScale(1.0 / now.width(), 1.0 / now.height());
    Note(places);
    const auto move = [&](const QPointF& point) { return points.map(point); };
    if (const auto work = m_picture->GetDataManager()->GetFaceWork(); work && !places.isIdentity()) {
        m_picture->Exists(true);
        m_picture->GetWidth(LoadMode::FileAndStore); // names go into the file with its size: no folder may be watched
        // A layered file is edited undeveloped; its faces lie where its settings put them.
        const QString settings
            = m_picture->CanSave() ? QString() : m_picture->GetDevelopSettings(LoadMode::CatalogOrFile);
        const orv::DevelopGeometry none = orv::ReadDevelopGeometry({}), shown = orv::ReadDevelopGeometry(settings);
        const orv::CDevelopMove toEdited(shown, none, before), toShown(none, shown, now);
        work->OnPixelsMoved(m_picture,
            [&](const QRectF& place) { return toShown.Map(orv::MoveBox(toEdited.Map(place), before, now, move)); });
    }
}

void CEditedMarks::NoteTurn(int degrees) const
{
    if (m_picture)
        Note(
            QTransform::fromTranslate(-0.5, -0.5) * QTransform().rotate(degrees) * QTransform::fromTranslate(0.5, 0.5));
}

void CEditedMarks::Note(const QTransform& places) const
{
    const QString path = m_picture->GetPath();
    if (m_edited && COriginalsController::HasOriginal(path) && !WriteEditedMove(path, *m_edited * places))
        qWarning("faces in a restored original may lie elsewhere");
}
