#include "Products/Mirell/AudioNotes/CSoundClip.h"

#include <algorithm>

CSoundClip::CSoundClip(const SoundFormat& format, std::vector<int16_t> samples)
    : m_format(format)
    , m_samples(std::move(samples))
{
    m_samples.resize(m_samples.size() - m_samples.size() % static_cast<size_t>(m_format.channels)); // whole frames
}

size_t CSoundClip::SampleAt(int64_t frame) const
{
    return static_cast<size_t>(std::clamp<int64_t>(frame, 0, FrameCount()) * m_format.channels);
}

CSoundClip CSoundClip::GetLast(double seconds) const
{
    const auto first = SampleAt(FrameCount() - static_cast<int64_t>(seconds * m_format.rate));
    return CSoundClip(m_format, {m_samples.begin() + static_cast<ptrdiff_t>(first), m_samples.end()});
}

void CSoundClip::Keep(const FrameRange& range)
{
    m_samples.resize(SampleAt(range.end));
    m_samples.erase(m_samples.begin(), m_samples.begin() + static_cast<ptrdiff_t>(SampleAt(range.first)));
}

void CSoundClip::Remove(const FrameRange& range)
{
    const auto from = m_samples.begin();
    m_samples.erase(
        from + static_cast<ptrdiff_t>(SampleAt(range.first)), from + static_cast<ptrdiff_t>(SampleAt(range.end)));
}

void CSoundClip::Insert(int64_t at, const CSoundClip& other)
{
    m_samples.insert(
        m_samples.begin() + static_cast<ptrdiff_t>(SampleAt(at)), other.m_samples.begin(), other.m_samples.end());
}

void CSoundClip::LayOver(const FrameRange& range, const CSoundClip& other, Over how)
{
    const size_t first = SampleAt(range.first), count = std::min(SampleAt(range.end) - first, other.m_samples.size());
    for (size_t i = 0; i < count; ++i) {
        int16_t& sample = m_samples[first + i];
        const int spoken = other.m_samples[i];
        if (how == Over::Replaces)
            sample = static_cast<int16_t>(spoken);
        else if (m_format.bits == 8) // where a louder sound would soon be cut
            sample = static_cast<int16_t>((sample + spoken) / 2);
        else
            sample = static_cast<int16_t>(std::clamp(sample + spoken, -32768, 32767));
    }
}
