#include "Common/PImage/CPictureMimeData.h"

#include <QBuffer>
#include <QImage>

#include <new>

namespace orv {

namespace {

class CFileInMemory final : public QBuffer {
protected:
    // The libraries that write pictures are C, and no exception gets through them.
    qint64 writeData(const char* bytes, qint64 count) override
    {
        try {
            return QBuffer::writeData(bytes, count);
        } catch (const std::bad_alloc&) {
            return -1;
        }
    }
};

} // namespace

QVariant CPictureMimeData::retrieveData(const QString& format, QMetaType type) const
{
    const QString prefix = QStringLiteral("image/");
    // Under this name, programs with Qt give each other a PNG file; within one it means the picture itself.
    const bool isForQt = format == QStringLiteral("application/x-qt-image") && type.id() == QMetaType::QByteArray;
    if ((!isForQt && !format.startsWith(prefix)) || !hasImage())
        return QMimeData::retrieveData(format, type);
    const QByteArray kind = isForQt ? QByteArray("png") : format.mid(prefix.size()).toLatin1();
    constexpr int Quick = 89; // as PNG half the time, while the window waits, for a file that is 20 % larger
    CFileInMemory file;
    if (file.open(QIODevice::WriteOnly) && qvariant_cast<QImage>(imageData()).save(&file, kind.constData(), Quick))
        return file.data();
    if (s_onFailure)
        s_onFailure();
    return QByteArray("\n"); // no picture; after nothing at all, Qt would try it, too
}

} // namespace orv
