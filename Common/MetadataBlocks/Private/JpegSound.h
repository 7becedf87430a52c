// What was spoken about a picture, inside a JPEG file: one of the streams of its FlashPix segments.
#pragma once

#include "Common/MetadataBlocks/Private/Bytes.h"

namespace orv::blocks {

constexpr std::string_view FlashPixName{"FPXR\0", 5};

// The payloads of all those segments, in the order of the file. Answers the WAV file; empty: there is none.
[[nodiscard]] Bytes JoinSound(const std::vector<Bytes>& payloads);

// Those payloads with another sound, or without any. All other streams stay. Nothing when they can't be changed without
// harm.
[[nodiscard]] std::optional<std::vector<Bytes>> ReplaceSound(const std::vector<Bytes>& payloads, const Bytes& sound);

} // namespace orv::blocks
