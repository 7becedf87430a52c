#include "Common/PImage/CPictureMimeData.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/PackPng.h"
#include "Common/PImage/ToQImage.h"

#include <QBuffer>
#include <QGuiApplication>
#include <QImage>

#include <new>

namespace orv {

namespace {

constexpr QLatin1StringView QtPicture("application/x-qt-image");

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

// Empty when memory is missing.
QByteArray Pack(const QImage& picture, const QByteArray& kind)
{
    if (kind == "png") // what nearly all ask for
        try {
            return PackPng(picture);
        } catch (const std::bad_alloc&) {
            return {};
        }
    // Formats without transparency would show what lies hidden in it.
    const QImage opaque = picture.hasAlphaChannel() ? ToQImage(IP_FlattenAlphaOnWhite(FromQImage(picture))) : picture;
    constexpr int Quality = 89;
    CFileInMemory file;
    return file.open(QIODevice::WriteOnly) && opaque.save(&file, kind.constData(), Quality) ? file.data()
                                                                                            : QByteArray();
}

} // namespace

bool CPictureMimeData::hasFormat(const QString& format) const
{
    return QMimeData::hasFormat(format)
        && (format != QtPicture || !QGuiApplication::platformName().startsWith(QStringLiteral("wayland")));
}

QVariant CPictureMimeData::retrieveData(const QString& format, QMetaType type) const
{
    const QString prefix = QStringLiteral("image/");
    // Under this name, programs with Qt give each other a PNG file; within one it means the picture itself.
    const bool isForQt = format == QtPicture && type.id() == QMetaType::QByteArray;
    if ((!isForQt && !format.startsWith(prefix)) || !HasPicture(*this))
        return QMimeData::retrieveData(format, type);
    const QByteArray kind = isForQt ? QByteArray("png") : format.mid(prefix.size()).toLatin1();
    if (kind == "png" && !m_png.isEmpty())
        return m_png;
    if (const QByteArray file = Pack(qvariant_cast<QImage>(imageData()), kind); !file.isEmpty()) {
        if (kind == "png")
            m_png = file;
        return file;
    }
    if (s_onFailure)
        s_onFailure();
    return QByteArray("\n"); // no picture; after nothing at all, Qt would try it, too
}

bool HasPicture(const QMimeData& data)
{
    return data.formats().contains(QtPicture);
}

} // namespace orv
