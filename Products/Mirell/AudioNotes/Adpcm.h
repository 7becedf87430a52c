// Sounds of four bits a sample, in blocks that can each be read alone.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

struct AdpcmFormat {
    int channels = 1;
    size_t blockSize = 0;
    size_t framesPerBlock = 0;
};

// Appends the block's frames. False: it makes no sense. The last block of a file may be short.
bool DecodeMicrosoftAdpcm(std::span<const uint8_t> block, const AdpcmFormat& format, std::vector<int16_t>& samples);
bool DecodeImaAdpcm(std::span<const uint8_t> block, const AdpcmFormat& format, std::vector<int16_t>& samples);
