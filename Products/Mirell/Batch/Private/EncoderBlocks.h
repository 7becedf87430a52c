// The options of an encoder in presets: a block of bytes that only the encoder understands.
#pragma once

#include "Common/Presets/CORVPreset.h"

// "FormatID", "FormatVersion", "FormatName", "FormatEncodeParams", "DataLength".
[[nodiscard]] QJsonObject WriteFormatSettings(uint32_t format, const QByteArray& options);
// A format that nothing writes, a newer encoder's options and damaged ones are refused.
orv::PresetResult ReadFormatSettings(const QJsonObject& settings, uint32_t& format, QByteArray& options);

// Those that `text` holds; without a length there are none. False: it is damaged, or of another format.
[[nodiscard]] bool ReadEncoderBlock(
    uint32_t format, const QJsonValue& text, const QJsonValue& length, QByteArray& options);

// Whether the block is one of this format, and whole.
[[nodiscard]] bool IsEncoderBlock(uint32_t format, const QByteArray& options);
