// The options of an encoder in presets: a block of bytes that only the encoder understands.
#pragma once

#include "Common/Presets/CORVPreset.h"

#include <optional>

// "FormatID", "FormatVersion", "FormatName", "FormatEncodeParams", "DataLength".
[[nodiscard]] QJsonObject WriteFormatSettings(uint32_t format, const QByteArray& options);
// A format that nothing writes, a newer encoder's options and damaged ones are refused.
orv::PresetResult ReadFormatSettings(const QJsonObject& settings, uint32_t& format, QByteArray& options);

// The block of a text that holds it. Nothing when it is damaged or none of this format.
[[nodiscard]] std::optional<QByteArray> ReadEncoderBlock(uint32_t format, const QJsonValue& text, qint64 length);

// Whether the block is one of this format, and whole.
[[nodiscard]] bool IsEncoderBlock(uint32_t format, const QByteArray& options);
