#include "Products/Mirell/AudioNotes/WaveFile.h"

#include "Common/Platform/Files.h"
#include "Products/Mirell/AudioNotes/Adpcm.h"

#include <QtEndian>

using namespace orv;

namespace {

constexpr int Pcm = 1, MicrosoftAdpcm = 2, ImaAdpcm = 17;

tl::unexpected<Error> Refuse(WaveFault fault, const char* why)
{
    return Failure(why, static_cast<int>(fault));
}

template<class T>
T Load(QByteArrayView bytes, qsizetype at)
{
    return qFromLittleEndian<T>(bytes.data() + at);
}

template<class T>
void Append(QByteArray& to, T value)
{
    const T stored = qToLittleEndian(value);
    to.append(reinterpret_cast<const char*>(&stored), sizeof stored);
}

// Programs write chunks of all kinds between the two that count.
struct Chunks {
    QByteArrayView format, data;
    bool isCut = false;
};
Chunks FindChunks(QByteArrayView file)
{
    Chunks found;
    for (qsizetype at = 12; at + 8 <= file.size() && found.data.isNull();) {
        const QByteArrayView name = file.sliced(at, 4);
        const qsizetype said = Load<uint32_t>(file, at + 4), rest = file.size() - at - 8;
        const QByteArrayView chunk = file.sliced(at + 8, std::min(said, rest));
        if (name == "fmt ")
            found.format = chunk;
        if (name == "data") {
            // Written to a pipe, a file doesn't know its length.
            const bool isOpenEnded = said == 0xFFFFFFFF || (said == 0 && rest > 0);
            found.data = isOpenEnded ? file.sliced(at + 8) : chunk;
            found.isCut = !isOpenEnded && said > rest;
        }
        at += 8 + said + said % 2;
    }
    return found;
}

std::vector<int16_t> ReadPcm(QByteArrayView data, int bits)
{
    std::vector<int16_t> samples;
    if (bits == 8) {
        for (const char byte : data)
            samples.push_back(static_cast<int16_t>((static_cast<uint8_t>(byte) - 128) * 256));
        return samples;
    }
    samples.resize(static_cast<size_t>(data.size() / 2));
    qFromLittleEndian<int16_t>(data.data(), static_cast<qsizetype>(samples.size()), samples.data());
    return samples;
}

} // namespace

Result<WaveFile> ReadWave(const QByteArray& file)
{
    if (file.size() < 12 || !file.startsWith("RIFF") || QByteArrayView(file).sliced(8, 4) != "WAVE")
        return Refuse(WaveFault::Damaged, "no WAV file");
    const Chunks chunks = FindChunks(file);
    if (chunks.format.size() < 16 || chunks.data.isEmpty())
        return Refuse(WaveFault::Damaged, "no sound in it");
    const int kind = Load<uint16_t>(chunks.format, 0), bits = Load<uint16_t>(chunks.format, 14);
    const SoundFormat format{
        Load<int32_t>(chunks.format, 4), Load<uint16_t>(chunks.format, 2), kind == Pcm ? bits : 16};
    if (format.channels < 1 || format.rate < 1)
        return Refuse(WaveFault::Damaged, "no channels, or no rate");
    const bool isAdpcm = (kind == MicrosoftAdpcm || kind == ImaAdpcm) && bits == 4;
    if (format.channels > 2 || format.rate > 384000 || !(isAdpcm || (kind == Pcm && (bits == 8 || bits == 16))))
        return Refuse(WaveFault::OtherFormat, "another kind of WAV file");

    WaveFile wave{.clip = {}, .isCut = chunks.isCut};
    std::vector<int16_t> samples;
    if (isAdpcm) {
        const AdpcmFormat blocks{format.channels, Load<uint16_t>(chunks.format, 12),
            chunks.format.size() >= 20 ? Load<uint16_t>(chunks.format, 18) : size_t(0)};
        if (blocks.blockSize < 8 || blocks.framesPerBlock < 2)
            return Refuse(WaveFault::Damaged, "blocks without a size");
        std::span data(reinterpret_cast<const uint8_t*>(chunks.data.data()), static_cast<size_t>(chunks.data.size()));
        while (!data.empty()) {
            const auto block = data.first(std::min(blocks.blockSize, data.size()));
            if (!(kind == ImaAdpcm ? DecodeImaAdpcm : DecodeMicrosoftAdpcm)(block, blocks, samples)) {
                wave.isCut = true;
                break;
            }
            data = data.subspan(block.size());
        }
    } else {
        samples = ReadPcm(chunks.data, bits);
    }
    wave.clip = CSoundClip(format, std::move(samples));
    if (wave.clip.IsEmpty())
        return Refuse(WaveFault::Damaged, "no sound in it");
    return wave;
}

Result<WaveFile> ReadWaveFile(const QString& path)
{
    const auto file = ReadWholeFile(path);
    return file ? ReadWave(*file) : tl::unexpected(file.error());
}

// With the chunk between format and data that those who read notes in pictures expect.
QByteArray MakeWave(const CSoundClip& clip)
{
    const auto& [rate, channels, bits] = clip.Format();
    const int frameSize = channels * bits / 8;
    QByteArray data;
    if (bits == 8)
        for (const int16_t sample : clip.Samples())
            data.append(static_cast<char>(std::min((sample + 32768 + 128) / 256, 255)));
    else
        for (const int16_t sample : clip.Samples())
            Append(data, sample);

    QByteArray file("RIFF");
    Append(file, static_cast<uint32_t>(48 + data.size() + data.size() % 2));
    file += "WAVEfmt ";
    Append(file, uint32_t(16));
    Append(file, uint16_t(Pcm));
    Append(file, static_cast<uint16_t>(channels));
    Append(file, static_cast<uint32_t>(rate));
    Append(file, static_cast<uint32_t>(rate * frameSize));
    Append(file, static_cast<uint16_t>(frameSize));
    Append(file, static_cast<uint16_t>(bits));
    file += "fact";
    Append(file, uint32_t(4));
    Append(file, uint32_t(0));
    file += "data";
    Append(file, static_cast<uint32_t>(data.size()));
    file += data;
    if (data.size() % 2)
        file += '\0';
    return file;
}
