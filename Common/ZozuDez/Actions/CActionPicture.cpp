#include "Common/ZozuDez/Actions/CActionPicture.h"

#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"

#include <QFileInfo>
#include <QTemporaryDir>

namespace orv {

using namespace Qt::StringLiterals;

namespace {

const QString OwnExtension = u".tif"_s;

QByteArray MakeFile(const CDIBPtr& pixels)
{
    const QTemporaryDir folder; // encoders write files
    const QString path = folder.filePath(u"picture"_s + OwnExtension);
    QFile file(path);
    const bool isWritten = folder.isValid() && SaveDIB(pixels, FormatId("TIFF"), path) == PlugInOk;
    return isWritten && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

} // namespace

CActionPicture::CActionPicture(CDIBPtr pixels)
    : m_pixels(std::move(pixels))
    , m_extension(OwnExtension)
{
}

CActionPicture CActionPicture::FromFile(const QString& path)
{
    CActionPicture picture;
    QFile file(path);
    if (!path.isEmpty() && file.open(QIODevice::ReadOnly))
        if (const QByteArray bytes = file.readAll(); !bytes.isEmpty())
            picture.m_file = [bytes] { return bytes; };
    picture.m_extension = u'.' + QFileInfo(path).suffix();
    return picture;
}

CDIBPtr CActionPicture::GetPixels() const
{
    if (m_pixels || !m_file)
        return m_pixels;
    Image image(std::make_shared<MemoryImageSource>(u"picture"_s + m_extension, m_file()));
    return image.CanOpen() && image.DecodeForSaving() ? image.GetDisplayDIB() : CDIBPtr();
}

bool CActionPicture::Save(CActionFileResources& files, int stepIndex, const QString& name) const
{
    const QByteArray bytes = m_pixels ? MakeFile(m_pixels) : m_file ? m_file() : QByteArray();
    if (bytes.isEmpty())
        return false;
    files.Put(CActionFileResources::MakeName(stepIndex, name, m_extension), [bytes] { return bytes; });
    return true;
}

bool CActionPicture::Load(const CActionFileResources& files, int stepIndex, const QString& name)
{
    const auto [fileName, file] = files.Find(CActionFileResources::MakeName(stepIndex, name, u"."_s));
    m_pixels = {};
    m_file = file;
    m_extension = u'.' + QFileInfo(fileName).suffix();
    return bool(m_file);
}

} // namespace orv
