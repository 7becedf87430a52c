#include "Products/Mirell/Batch/Private/EncoderBlocks.h"

#include "Common/PlugIns/PlugInManager.h"

#include <QtEndian>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

// Raised when the block of a format gets another meaning.
constexpr int BlockVersion = 1;

} // namespace

bool IsEncoderBlock(uint32_t format, const QByteArray& options)
{
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(format);
    return encoder && options.size() >= 8 && qFromLittleEndian<uint32_t>(options.constData()) == size_t(options.size())
        && options.size() == encoder->GetDefaultEncodeParams(format).size();
}

bool ReadEncoderBlock(uint32_t format, const QJsonValue& text, const QJsonValue& length, QByteArray& options)
{
    constexpr qint64 NoNumber = INT64_MIN;
    const qint64 size = length.isUndefined() || length.isNull() ? 0 : length.toInteger(NoNumber);
    if (size <= 0)
        return size != NoNumber;
    const auto decoded
        = QByteArray::fromBase64Encoding(text.toString().toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    const bool isGood = decoded && decoded.decoded.size() == size && IsEncoderBlock(format, decoded.decoded);
    if (isGood)
        options = decoded.decoded;
    return isGood;
}

QJsonObject WriteFormatSettings(uint32_t format, const QByteArray& options)
{
    QJsonObject settings{{u"FormatID"_s, qint64(format)}, {u"FormatVersion"_s, BlockVersion}};
    if (const PlugInFormat* described = PlugInManager::GetInstance().FindSaveFormat(format)) {
        settings[u"FormatName"] = described->name;
        if (!options.isEmpty()) {
            settings[u"FormatEncodeParams"] = QString::fromLatin1(options.toBase64());
            settings[u"DataLength"] = options.size();
        }
    }
    return settings;
}

PresetResult ReadFormatSettings(const QJsonObject& settings, uint32_t& format, QByteArray& options)
{
    const qint64 code = settings[u"FormatID"].toInteger(-1), version = settings[u"FormatVersion"].toInteger(-1);
    const bool isDng = code == FormatId("DNG"); // in no list, but older presets may name it
    if (!std::in_range<uint32_t>(code) || !(isDng || PlugInManager::GetInstance().FindSaveFormat(uint32_t(code)))
        || version < 0)
        return PresetResult::BadKey;
    if (version > BlockVersion)
        return PresetResult::TooNew;
    QByteArray block;
    if (!ReadEncoderBlock(uint32_t(code), settings[u"FormatEncodeParams"], settings[u"DataLength"], block))
        return PresetResult::BadKey;
    format = uint32_t(code);
    options = block;
    return PresetResult::Done;
}
