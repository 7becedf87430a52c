#include "Products/Mirell/Import/Source/CImportFormatCodes.h"

#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"

#include <QSet>

using enum ImportItem::Kind;

namespace {

QSet<QString> Words(const char* list)
{
    const QStringList words = QString::fromLatin1(list).split(u' ');
    return {words.begin(), words.end()};
}

} // namespace

std::optional<ImportItem::Kind> CImportFormatCodes::GetKind(const QString& fileName)
{
    // No decoder has to know them: a picture that stays on the card is lost with it.
    static const QSet<QString> s_pictures = Words(
        "3fr ai apd ari arw avif bay bmp cap cntx cr2 cr3 craw crw ctif dcr dcs dds dib dng drf eip eps erf fff fpx "
        "gif "
        "gpr heic heif hif ifif iiq iqq jpeg jpg jps jxl k25 kdc ktif lraw mag mef mos mpo mrf mrw nef nrw obm orf pcd "
        "pcx pef ph1t png pns praw ps psd ptx pxn r3d raf raw rw1 rw2 rwl rwz sr2 srf srw svg tga thm tif tiff wdp "
        "webp "
        "x3f xps yuv");
    static const QSet<QString> s_films = Words(
        "360 3g2 3gp asf asx avi braw flv insv lrv m1v m2t m2ts m2v m4p m4v mkv mod mov mp2 mp2v mp4 mpe mpeg mpg "
        "mpv mpv2 mts mxf qt rm srt swf ts tts vob webm wm wmv");
    static const QSet<QString> s_sounds = Words("aac aif aiff amr flac iff m3u m4a mid mp3 mpa ogg opus ra wav wma");

    const QString extension = orv::GetExtension(fileName).toLower();
    const uint16_t flags = GetFormatFlags(fileName);
    if (s_films.contains(extension) || flags & FormatVideo)
        return Video;
    if (s_sounds.contains(extension) || flags & FormatAudio)
        return Sound;
    if (s_pictures.contains(extension) || flags & (FormatImage | FormatRaw))
        return Picture;
    return {};
}
