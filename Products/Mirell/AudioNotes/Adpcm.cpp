#include "Products/Mirell/AudioNotes/Adpcm.h"

#include <algorithm>
#include <array>

namespace {

int16_t Signed16(std::span<const uint8_t> bytes, size_t at)
{
    return static_cast<int16_t>(bytes[at] | bytes[at + 1] << 8);
}

int16_t Limited(int value)
{
    return static_cast<int16_t>(std::clamp(value, -32768, 32767));
}

constexpr int s_coefficients[7][2] = {{256, 0}, {512, -256}, {0, 0}, {192, 64}, {240, 0}, {460, -208}, {392, -232}};
constexpr int s_adaptation[16] = {230, 230, 230, 230, 307, 409, 512, 614, 768, 614, 512, 409, 307, 230, 230, 230};

constexpr int s_steps[89] = {7, 8, 9, 10, 11, 12, 13, 14, 16, 17, 19, 21, 23, 25, 28, 31, 34, 37, 41, 45, 50, 55, 60,
    66, 73, 80, 88, 97, 107, 118, 130, 143, 157, 173, 190, 209, 230, 253, 279, 307, 337, 371, 408, 449, 494, 544, 598,
    658, 724, 796, 876, 963, 1060, 1166, 1282, 1411, 1552, 1707, 1878, 2066, 2272, 2499, 2749, 3024, 3327, 3660, 4026,
    4428, 4871, 5358, 5894, 6484, 7132, 7845, 8630, 9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385,
    24623, 27086, 29794, 32767};
constexpr int s_indexChanges[8] = {-1, -1, -1, -1, 2, 4, 6, 8};

struct MicrosoftChannel {
    const int* coefficients = nullptr;
    int delta = 0, last = 0, beforeLast = 0;

    int16_t Decode(int nibble)
    {
        const int value = (last * coefficients[0] + beforeLast * coefficients[1]) / 256
            + (nibble >= 8 ? nibble - 16 : nibble) * delta;
        beforeLast = last;
        last = Limited(value);
        delta = std::clamp(s_adaptation[nibble] * delta / 256, 16, 1 << 22);
        return static_cast<int16_t>(last);
    }
};

struct ImaChannel {
    int last = 0, index = 0;

    int16_t Decode(int nibble)
    {
        const int step = s_steps[index];
        const int difference
            = step / 8 + (nibble & 4 ? step : 0) + (nibble & 2 ? step / 2 : 0) + (nibble & 1 ? step / 4 : 0);
        index = std::clamp(index + s_indexChanges[nibble & 7], 0, 88);
        last = Limited(nibble & 8 ? last - difference : last + difference);
        return static_cast<int16_t>(last);
    }
};

} // namespace

bool DecodeMicrosoftAdpcm(std::span<const uint8_t> block, const AdpcmFormat& format, std::vector<int16_t>& samples)
{
    const auto channels = static_cast<size_t>(format.channels);
    if (block.size() < 7 * channels)
        return false;
    std::array<MicrosoftChannel, 2> states;
    for (size_t i = 0; i < channels; ++i) {
        if (block[i] >= std::size(s_coefficients))
            return false;
        states[i] = {s_coefficients[block[i]], Signed16(block, channels + 2 * i), Signed16(block, 3 * channels + 2 * i),
            Signed16(block, 5 * channels + 2 * i)};
    }
    const size_t start = samples.size(), room = format.framesPerBlock * channels;
    for (size_t i = 0; i < channels; ++i)
        samples.push_back(static_cast<int16_t>(states[i].beforeLast));
    for (size_t i = 0; i < channels; ++i)
        samples.push_back(static_cast<int16_t>(states[i].last));
    for (const uint8_t byte : block.subspan(7 * channels)) {
        if (samples.size() - start + 2 > room)
            break;
        samples.push_back(states[0].Decode(byte >> 4));
        samples.push_back(states[channels - 1].Decode(byte & 15));
    }
    return true;
}

bool DecodeImaAdpcm(std::span<const uint8_t> block, const AdpcmFormat& format, std::vector<int16_t>& samples)
{
    const auto channels = static_cast<size_t>(format.channels);
    if (block.size() < 4 * channels)
        return false;
    std::array<ImaChannel, 2> states;
    for (size_t i = 0; i < channels; ++i) {
        states[i] = {Signed16(block, 4 * i), std::min<int>(block[4 * i + 2], 88)};
        samples.push_back(static_cast<int16_t>(states[i].last));
    }
    // Eight samples of one channel, then eight of the next.
    const auto data = block.subspan(4 * channels);
    const size_t group = 4 * channels;
    for (size_t at = 0, frames = 1; at + group <= data.size() && frames < format.framesPerBlock; at += group) {
        const size_t start = samples.size(), count = std::min<size_t>(8, format.framesPerBlock - frames);
        samples.resize(start + count * channels);
        for (size_t channel = 0; channel < channels; ++channel)
            for (size_t i = 0; i < count; ++i) {
                const uint8_t byte = data[at + 4 * channel + i / 2];
                samples[start + i * channels + channel] = states[channel].Decode(i % 2 ? byte >> 4 : byte & 15);
            }
        frames += count;
    }
    return true;
}
