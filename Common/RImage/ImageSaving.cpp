// What an Image does for those who save it.
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/Private/ImagePage.h"

namespace orv {

bool Image::DecodeForSaving(const DecodeProgress& progress)
{
    DecodeParams params;
    params.keepAlpha = params.deepOutput = true;
    params.progress = progress;
    return Decode(params);
}

int Image::GetRemainingOrientation(int page) const
{
    const Page* record = FindPage(page);
    return record && !record->isTurned && record->info.orientation >= 1 && record->info.orientation <= 8
        ? int(record->info.orientation)
        : 1;
}

bool Image::SaveAsJPEG(const QString& path)
{
    ImageSaver saver;
    m_lastError = saver.Open(FormatId("JPG"), path);
    if (m_lastError == PlugInOk)
        m_lastError = saver.WriteImagePage(*this);
    if (m_lastError == PlugInOk)
        m_lastError = saver.Close();
    return m_lastError == PlugInOk;
}

} // namespace orv
