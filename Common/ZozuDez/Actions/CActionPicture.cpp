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
        picture.m_file = file.readAll();
    picture.m_extension = u'.' + QFileInfo(path).suffix();
    return picture;
}

CDIBPtr CActionPicture::GetPixels() const
{
    if (m_pixels || m_file.isEmpty())
        return m_pixels;
    Image image(std::make_shared<MemoryImageSource>(u"picture"_s + m_extension, m_file));
    return image.CanOpen() && image.DecodeForSaving() ? image.GetDisplayDIB() : CDIBPtr();
}

bool CActionPicture::Save(CActionFileResources& files, int stepIndex, const QString& name) const
{
    const QByteArray file = m_pixels ? MakeFile(m_pixels) : m_file;
    if (file.isEmpty())
        return false;
    files.Put(CActionFileResources::MakeName(stepIndex, name, m_extension), file);
    return true;
}

bool CActionPicture::Load(const CActionFileResources& files, int stepIndex, const QString& name)
{
    const auto [fileName, bytes] = files.Find(CActionFileResources::MakeName(stepIndex, name, u"."_s));
    m_pixels = {};
    m_file = bytes;
    m_extension = u'.' + QFileInfo(fileName).suffix();
    return !m_file.isEmpty();
}

} // namespace orv
