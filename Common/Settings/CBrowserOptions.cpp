#include "Common/Settings/CBrowserOptions.h"

#include <QtEndian>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int s_dateTaken = 89; // the property shown when nobody has chosen others

const QString s_dateFormat = u"yyyy/MM/dd"_s, s_timeFormat = u"HH:mm:ss"_s;

// An empty format is a choice too, but an empty text means that there is none yet: it is stored as "none".
QString LoadFormat(const RegKey& key, const QString& name, const QString& defaultFormat)
{
    const QString format = key.GetString(name, {});
    return format.isEmpty() ? defaultFormat : format == u"none"_s ? QString() : format;
}

void SaveFormat(const RegKey& key, const QString& name, const QString& format)
{
    key.SetString(name, format.isEmpty() ? u"none"_s : format);
}

} // namespace

void CBrowserOptions::Load()
{
    COptionsTemplate::Load();
    const RegKey key = OpenKey();
    outputCustomDateFormat = LoadFormat(key, u"OutputCustomDateFormat"_s, s_dateFormat);
    outputCustomTimeFormat = LoadFormat(key, u"OutputCustomTimeFormat"_s, s_timeFormat);

    // A count in the first of four bytes, then the tags.
    previewPhotoInfo = {s_dateTaken};
    if (const auto bytes = key.QueryValue(u"PreviewPhotoInfo"_s); bytes && bytes->size() >= 4) {
        const auto count = std::min<qsizetype>(static_cast<uint8_t>(bytes->front()), bytes->size() / 4 - 1);
        previewPhotoInfo.clear();
        for (qsizetype i = 1; i <= count; ++i)
            previewPhotoInfo.push_back(qFromLittleEndian<int32_t>(bytes->constData() + 4 * i));
    }
}

void CBrowserOptions::Save()
{
    const CRegistryTransaction transaction;
    COptionsTemplate::Save();
    const RegKey key = OpenKey();
    if (m_dateFormat.TakeChange())
        SaveFormat(key, u"OutputCustomDateFormat"_s, outputCustomDateFormat);
    if (m_timeFormat.TakeChange())
        SaveFormat(key, u"OutputCustomTimeFormat"_s, outputCustomTimeFormat);
    if (!m_photoInfo.TakeChange())
        return;

    const qsizetype count = std::min<qsizetype>(static_cast<qsizetype>(previewPhotoInfo.size()), 255);
    QByteArray bytes(4 + 4 * count, '\0');
    bytes[0] = static_cast<char>(count);
    for (qsizetype i = 0; i < count; ++i)
        qToLittleEndian<int32_t>(previewPhotoInfo[static_cast<size_t>(i)], bytes.data() + 4 + 4 * i);
    key.SetBinary(u"PreviewPhotoInfo"_s, bytes);
}

void CBrowserOptions::SetDefaults()
{
    COptionsTemplate::SetDefaults();
    outputCustomDateFormat = s_dateFormat;
    outputCustomTimeFormat = s_timeFormat;
    previewPhotoInfo = {s_dateTaken};
}

} // namespace orv
