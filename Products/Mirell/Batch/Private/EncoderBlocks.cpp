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

std::optional<QByteArray> ReadEncoderBlock(uint32_t format, const QJsonValue& text, qint64 length)
{
    const auto decoded
        = QByteArray::fromBase64Encoding(text.toString().toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    if (!decoded || decoded.decoded.size() != length || !IsEncoderBlock(format, decoded.decoded))
        return {};
    return decoded.decoded;
}

QJsonObject WriteFormatSettings(uint32_t format, const QByteArray& options)
{
    QJsonObject settings{{u"FormatID"_s, qint64(format)}};
    if (const PlugInFormat* described = PlugInManager::GetInstance().FindSaveFormat(format)) {
        settings[u"FormatVersion"] = BlockVersion;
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
    const qint64 length = settings[u"DataLength"].toInteger(0);
    QByteArray block;
    if (length > 0) {
        const auto decoded = ReadEncoderBlock(uint32_t(code), settings[u"FormatEncodeParams"], length);
        if (!decoded)
            return PresetResult::BadKey;
        block = *decoded;
    }
    format = uint32_t(code);
    options = block;
    return PresetResult::Done;
}
