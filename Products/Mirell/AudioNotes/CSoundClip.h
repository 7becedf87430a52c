// CSoundClip: a sound in memory, as the editor of audio notes changes it. Everything counts in frames: the samples of
// all channels at one moment.
#pragma once

#include <cstdint>
#include <vector>

struct SoundFormat {
    int rate = 22050, channels = 1, bits = 16; // 8 or 16 in files; in memory there are always 16
    bool operator==(const SoundFormat&) const = default;
};

struct FrameRange {
    int64_t first = 0, end = 0; // the end is outside
    [[nodiscard]] int64_t Length() const { return end - first; }
    bool operator==(const FrameRange&) const = default;
};

class CSoundClip {
public:
    CSoundClip() = default;
    explicit CSoundClip(const SoundFormat& format, std::vector<int16_t> samples = {});

    [[nodiscard]] const SoundFormat& Format() const { return m_format; }
    [[nodiscard]] const std::vector<int16_t>& Samples() const { return m_samples; } // channel by channel in each frame
    [[nodiscard]] int64_t FrameCount() const { return static_cast<int64_t>(m_samples.size()) / m_format.channels; }
    [[nodiscard]] double SecondsOf(int64_t frames) const { return static_cast<double>(frames) / m_format.rate; }
    [[nodiscard]] CSoundClip GetLast(double seconds) const;
    [[nodiscard]] bool IsEmpty() const { return m_samples.empty(); }
    bool operator==(const CSoundClip&) const = default;

    void Keep(const FrameRange& range);
    void Remove(const FrameRange& range);
    // The other sound has the same rate and channels.
    void Insert(int64_t at, const CSoundClip& other);
    enum class Over { Replaces, Mixes };
    void LayOver(const FrameRange& range, const CSoundClip& other, Over how); // as far as both reach

private:
    [[nodiscard]] size_t SampleAt(int64_t frame) const; // stays inside

    SoundFormat m_format;
    std::vector<int16_t> m_samples;
};
