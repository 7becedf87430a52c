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

struct CEMLayerArchive::Stored {
    std::mutex lock; // guards all below
    std::optional<LayerContent> content;
    QString filePath;
    bool isWanted = true;

    void WriteFile(const QString& folder);
};

void CEMLayerArchive::Stored::WriteFile(const QString& folder)
{
    std::unique_lock guard(lock);
    const std::optional<LayerContent> own = content; // its memory goes after the lock
    guard.unlock();
    QTemporaryFile file(QDir(folder).filePath(QStringLiteral("ORVXXXXXX.tmp")));
    if (!own || !file.open())
        return;
    QDataStream stream(&file);
    stream << own->oversized;
    if (!Write(own->image.GetVersion(), stream) || !Write(own->mask.GetVersion(), stream) || !file.flush())
        return;
    const QString name = file.fileName(); // it gets one only now, and none when its folder has gone
    guard.lock();
    if (!isWanted || name.isEmpty())
        return;
    file.setAutoRemove(false);
    filePath = name;
    content.reset();
}

CEMLayerArchive::CEMLayerArchive(const QString& folder, const LayerContent& content)
    : m_pStored(std::make_shared<Stored>())
    , m_transform(content.transform)
    , m_size(content.image.GetSize())
{
    m_pStored->content = content;
    if (!folder.isEmpty())
        ReleaseLater({nullptr, [stored = m_pStored, folder](void*) { stored->WriteFile(folder); }});
}

CEMLayerArchive::CEMLayerArchive(
    const std::shared_ptr<const CEMLayerArchive>& older, EditTarget changed, ChangedSince what)
    : m_pOlder(older->m_pOlder ? older->m_pOlder : older)
    , m_transform(older->m_transform)
    , m_size(older->m_size)
    , m_changes(older->m_changes)
{
    m_changes[size_t(changed)] = what;
}

CEMLayerArchive::~CEMLayerArchive()
{
    if (!m_pStored)
        return;
    const std::lock_guard guard(m_pStored->lock);
    m_pStored->isWanted = false;
    m_pStored->content.reset();
    if (!m_pStored->filePath.isEmpty()) // which waits while the file is on its way to the disk
        ReleaseLater({nullptr, [path = m_pStored->filePath](void*) { QFile::remove(path); }});
}

std::optional<LayerContent> CEMLayerArchive::Restore() const
{
    if (m_pOlder) {
        std::optional<LayerContent> older = m_pOlder->Restore();
        if (older && GetChange(EditTarget::Mask) == ChangedSince::All)
            older->mask = {};
        return older;
    }
    std::unique_lock guard(m_pStored->lock);
    if (m_pStored->content)
        return m_pStored->content;
    QFile file(m_pStored->filePath);
    guard.unlock();
    QDataStream stream(&file);
    LayerContent content{.transform = m_transform};
    if (!file.open(QIODevice::ReadOnly) || !Read(stream >> content.oversized, content.image)
        || !Read(stream, content.mask))
        return {};
    return content;
}

} // namespace orv
