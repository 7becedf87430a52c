#include "Common/RImage/ImageDescription.h"

#include "Common/RImage/Private/ImagePage.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace orv {

QString Image::GetFormatName() const
{
    const QString name = PlugInManager::GetInstance().GetFormatDescription(m_info.code);
    return name.isEmpty() ? u"Unknown"_s : name;
}

QString Image::GetColorDepthText() const
{
    const Page* page = FindPage(-1);
    if (!page)
        return Str(3212, "True colour");
    const uint32_t bits = page->info.bits * page->info.samples;
    const bool gray = IsPageGreyscale();
    if (bits >= 1 && bits <= 8)
        return gray ? Str(3225, "Greyscale, %1 levels").arg(1 << bits) : QString::number(1 << bits);
    if (bits == 15 || bits == 16)
        return Str(gray ? TextId(3221, "Greyscale, 16 bits") : TextId(3214, "High colour"));
    if (bits == 24 || bits == 32)
        return Str(gray ? TextId(3223, "Greyscale, 24 bits") : TextId(3216, "True colour, 24 bits"));
    return Str(gray ? TextId(3219, "Greyscale") : TextId(3212, "True colour"));
}

QString FormatIdToText(uint32_t formatId)
{
    if (!PlugInManager::GetInstance().HasFormat(formatId))
        return {};
    if (formatId == FormatId("PSF"))
        return u"PDF"_s;
    QString text;
    for (uint32_t rest = formatId; rest & 255; rest >>= 8)
        text += QLatin1Char(char(rest & 255));
    return text.toUpper();
}

QString BuildImageDescription(const ImageDescriptionParts& parts)
{
    QString text;
    if (!parts.path.isEmpty()) {
        if (parts.withFolder)
            text = parts.path.left(parts.path.lastIndexOf(u'/') + 1);
        const QString name = parts.path.section(u'/', -1);
        const qsizetype dot = name.lastIndexOf(u'.');
        text += (dot > 0 ? name.left(dot) : name) + u' ';
    }

    // Sounds have no size; their decoder reports 32 x 32.
    const ID_PlugIn* decoder = PlugInManager::GetInstance().FindDecoder(parts.formatId);
    const bool isSound
        = parts.withFormat && decoder && decoder->IsFile("ID_Media.apl"_L1) && parts.width == 32 && parts.height == 32;
    if (!isSound && (parts.width == 0 || parts.height == 0))
        return text;

    if (parts.parentheses)
        text += u'(';
    if (!isSound) {
        if (parts.pages > 1)
            text += u"%1@"_s.arg(parts.pages);
        text += u"%1x%2"_s.arg(parts.width).arg(parts.height);
        constexpr std::array depths{12, 15, 16, 18, 24, 32, 48, 64};
        if (parts.colours >= 1 && parts.colours <= 8)
            text += u"x%1"_s.arg(1 << parts.colours);
        else if (std::find(depths.begin(), depths.end(), parts.colours) != depths.end())
            text += u"x%1b"_s.arg(parts.colours);
        text += u' ';
    }
    if (parts.withFormat)
        text += PlugInManager::GetInstance().GetFormatDescription(parts.formatId);
    if (parts.parentheses)
        text += u')';
    return text.toLower();
}

} // namespace orv
