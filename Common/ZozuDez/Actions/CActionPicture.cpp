#include "Common/ZozuDez/Actions/CActionPicture.h"

#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"

#include <QTemporaryDir>

namespace orv {

using namespace Qt::StringLiterals;

namespace {

const QString Extension = u".tif"_s;

QByteArray MakeFile(const CDIBPtr& pixels)
{
    const QTemporaryDir folder; // encoders write files
    const QString path = folder.filePath(u"picture"_s + Extension);
    QFile file(path);
    const bool isWritten = folder.isValid() && SaveDIB(pixels, FormatId("TIFF"), path) == PlugInOk;
    return isWritten && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

} // namespace

CDIBPtr CActionPicture::GetPixels() const
{
    if (m_pixels || m_file.isEmpty())
        return m_pixels;
    Image image(std::make_shared<MemoryImageSource>(u"picture"_s + Extension, m_file));
    return image.DecodeForSaving() ? image.GetPageDIB() : CDIBPtr();
}

bool CActionPicture::Save(CActionFileResources& files, int stepIndex, const QString& name) const
{
    const QByteArray file = m_pixels ? MakeFile(m_pixels) : m_file;
    if (file.isEmpty())
        return false;
    files.Put(CActionFileResources::MakeName(stepIndex, name, Extension), file);
    return true;
}

bool CActionPicture::Load(const CActionFileResources& files, int stepIndex, const QString& name)
{
    m_pixels = {};
    m_file = files.Get(CActionFileResources::MakeName(stepIndex, name, Extension));
    return !m_file.isEmpty();
}

} // namespace orv
