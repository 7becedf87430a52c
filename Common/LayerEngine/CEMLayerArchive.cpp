#include "Common/LayerEngine/CEMLayerArchive.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/PImage/DIBExchange.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Measure.h"
#include "Common/Threads/ReleaseLater.h"

#include <QDataStream>
#include <QTemporaryFile>

namespace orv {

namespace {

enum class Stored : quint8 { Nothing, Clear, White, Pixels };

// Only the part that shows is written.
bool Write(const CDIBPtr& dib, QDataStream& to)
{
    if (!dib)
        return (to << Stored::Nothing).status() == QDataStream::Ok;
    const std::optional<Blank> blank = WhichBlank(dib);
    const QRect part = blank ? QRect() : IP_GetContentBounds(dib);
    const Stored how = blank == Blank::White ? Stored::White : part.isEmpty() ? Stored::Clear : Stored::Pixels;
    to << how << dib->GetSize() << dib->GetPixelFormat() << part.topLeft();
    if (how == Stored::Pixels
        && (dib->GetPixelFormat() == FormatPalette8
            || !WriteDIB(part == dib->GetRect() ? dib : CopyPart(dib, part), *to.device())))
        return false;
    return to.status() == QDataStream::Ok;
}

bool Read(QDataStream& from, CDIBAndCachedVersions& pixels)
{
    Stored how{};
    from >> how;
    if (how == Stored::Nothing)
        return from.status() == QDataStream::Ok;
    QSize size;
    PixelFormat format{};
    QPoint at;
    if ((from >> size >> format >> at).status() != QDataStream::Ok)
        return false;
    if (how != Stored::Pixels) {
        pixels.SetImage(GetBlankPixels(size, format, how == Stored::White ? Blank::White : Blank::Clear));
    } else {
        const CDIBPtr part = ReadDIB(*from.device());
        pixels.SetImage(part && part->GetSize() == size ? part : CopyPart(part, {-at, size}));
    }
    return !pixels.IsEmpty();
}

} // namespace

CEMLayerArchive::CEMLayerArchive(const QString& folder, const LayerContent& content)
    : m_transform(content.transform)
{
    QTemporaryFile file(QDir(folder).filePath(QStringLiteral("ORVXXXXXX.tmp")));
    if (!folder.isEmpty() && file.open()) {
        QDataStream stream(&file);
        stream << content.oversized;
        if (Write(content.image.GetVersion(), stream) && Write(content.mask.GetVersion(), stream) && file.flush()) {
            file.setAutoRemove(false);
            m_filePath = file.fileName();
            return;
        }
    }
    m_unsaved = content;
}

CEMLayerArchive::~CEMLayerArchive()
{
    if (!m_filePath.isEmpty()) // which waits while the file is on its way to the disk
        ReleaseLater({nullptr, [path = m_filePath](void*) { QFile::remove(path); }});
}

std::optional<LayerContent> CEMLayerArchive::Restore() const
{
    if (m_unsaved)
        return m_unsaved;
    QFile file(m_filePath);
    QDataStream stream(&file);
    LayerContent content{.transform = m_transform};
    if (!file.open(QIODevice::ReadOnly) || !Read(stream >> content.oversized, content.image)
        || !Read(stream, content.mask))
        return {};
    return content;
}

} // namespace orv
