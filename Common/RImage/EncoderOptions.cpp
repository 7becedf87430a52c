#include "Common/RImage/EncoderOptions.h"

#include "Common/PlugIns/PlugInManager.h"
#include "Common/Utils/RegKey.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QString ValueName(const QString& prefix, uint32_t format)
{
    return u"%1-%2"_s.arg(prefix).arg(format, 8, 16, QChar(u'0'));
}

} // namespace

QByteArray LoadEncoderOptions(const QString& keyPath, const QString& prefix, uint32_t format)
{
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(format);
    const QByteArray defaults = encoder ? encoder->GetDefaultEncodeParams(format) : QByteArray();
    if (keyPath.isEmpty())
        return defaults;
    const auto kept = RegKey(RegRoot::User, keyPath).QueryValue(ValueName(prefix, format));
    uint32_t size = 0;
    if (!kept || kept->size() < qsizetype(sizeof size) || (!defaults.isEmpty() && kept->size() != defaults.size()))
        return defaults;
    std::memcpy(&size, kept->constData(), sizeof size);
    // A copy: encoders read it as a structure, and what the settings hand out may begin at any address.
    return size == uint32_t(kept->size()) ? QByteArray(kept->constData(), kept->size()) : defaults;
}

void SaveEncoderOptions(const QString& keyPath, const QString& prefix, uint32_t format, const QByteArray& options)
{
    if (!options.isEmpty() && !keyPath.isEmpty())
        RegKey(RegRoot::User, keyPath).SetBinary(ValueName(prefix, format), options);
}

std::vector<PlugInFormat> CollectEncoderFormats(bool includeLayered, bool includeDng)
{
    std::vector<PlugInFormat> formats;
    for (const IE_PlugIn* encoder : PlugInManager::GetInstance().GetEncoderList())
        for (const PlugInFormat& format : encoder->GetFormats())
            if (!(format.flags & ORV_F_METADATA_ONLY) && (includeLayered || !(format.flags & ORV_F_LAYERS))
                && format.code != FormatId("DNG")
                && std::ranges::find(formats, format.code, &PlugInFormat::code) == formats.end())
                formats.push_back(format);
    int index = 0;
    if (const IE_PlugIn* raw
        = includeDng ? PlugInManager::GetInstance().FindMetadataWriter(FormatId("DNG"), &index) : nullptr)
        formats.push_back(raw->GetFormats()[size_t(index)]);
    return formats;
}

} // namespace orv
