#include "Products/Mirell/AudioNotes/CSoundClip.h"
#include "Products/Mirell/AudioNotes/WaveFile.h"

#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

CSoundClip Count(int frames, SoundFormat format = {})
{
    std::vector<int16_t> samples;
    for (int frame = 0; frame < frames; ++frame)
        for (int channel = 0; channel < format.channels; ++channel)
            samples.push_back(int16_t(frame * 256 + (format.bits == 16 ? channel : 0)));
    return CSoundClip(format, samples);
}

TEST(SoundClip, IsCutAndJoinedBetweenWholeFrames)
{
    const CSoundClip stereo = Count(10, {8000, 2, 16});
    CSoundClip clip = stereo;
    clip.Remove({2, 9});
    EXPECT_EQ(clip.Samples(), (std::vector<int16_t>{0, 1, 256, 257, 2304, 2305}));
    clip.Insert(1, clip);
    EXPECT_EQ(clip.FrameCount(), 6);
    clip.Keep({1, 99});
    EXPECT_EQ(clip.Samples().front(), 0);
    EXPECT_EQ(clip.FrameCount(), 5);
    clip.Keep({3, 3});
    EXPECT_TRUE(clip.IsEmpty());
}

TEST(SoundClip, ARecordingLiesOverTheNoteAsFarAsBothReach)
{
    const SoundFormat format{8000, 1, 16};
    const CSoundClip loud(format, {30000, -30000, 30000});
    CSoundClip clip(format, {10, 10000, -10000});
    clip.LayOver({1, 9}, loud, CSoundClip::Over::Mixes);
    EXPECT_EQ(clip.Samples(), (std::vector<int16_t>{10, 32767, -32768}));
    clip.LayOver({0, 1}, loud, CSoundClip::Over::Replaces);
    EXPECT_EQ(clip.Samples(), (std::vector<int16_t>{30000, 32767, -32768}));
}

TEST(WaveFile, ComesBackAsItWasWritten)
{
    for (const SoundFormat& format : {SoundFormat{8000, 1, 8}, {44100, 2, 8}, {22050, 1, 16}, {11025, 2, 16}}) {
        const CSoundClip clip = Count(101, format);
        const auto read = ReadWave(MakeWave(clip));
        ASSERT_TRUE(read);
        EXPECT_EQ(read->clip, clip);
        EXPECT_FALSE(read->isCut);
    }
}

TEST(WaveFile, WhatIsLeftOfADamagedOneIsRead)
{
    const QByteArray whole = MakeWave(Count(100));
    const auto fault = [](const QByteArray& file) {
        const auto read = ReadWave(file);
        return read ? 0 : read.error().code;
    };
    const auto cut = ReadWave(whole.first(whole.size() - 101));
    ASSERT_TRUE(cut);
    EXPECT_TRUE(cut->isCut);
    EXPECT_EQ(cut->clip.FrameCount(), 49);

    QByteArray other = whole;
    other[34] = 24; // bits
    EXPECT_EQ(fault(other), int(WaveFault::OtherFormat));
    other = whole;
    other[22] = 0; // channels
    for (const QByteArray& file : {other, whole.first(56), whole.first(30), QByteArray("RIFF"), QByteArray()})
        EXPECT_EQ(fault(file), int(WaveFault::Damaged));

    QByteArray open = whole; // from a pipe, with a chunk of another program
    open.replace(40, 4, QByteArray::fromHex("06000000")).insert(48, "ab");
    open.replace(54, 4, QByteArray(4, '\xFF'));
    const auto read = ReadWave(open);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->clip, Count(100));
}

TEST(WaveFile, CompressedOnesSoundAsElsewhere)
{
    const QTemporaryDir folder;
    const auto convert = [](const QStringList& arguments) {
        return QProcess::execute(u"ffmpeg"_s, QStringList{u"-v"_s, u"error"_s, u"-y"_s} + arguments);
    };
    for (const QString& codec : {u"adpcm_ms"_s, u"adpcm_ima_wav"_s})
        for (const QString& channels : {u"1"_s, u"2"_s}) {
            const QString packed = folder.filePath(u"packed.wav"_s), plain = folder.filePath(u"plain.wav"_s);
            ASSERT_EQ(convert({u"-f"_s, u"lavfi"_s, u"-i"_s, u"sine=frequency=500:duration=1:sample_rate=11025"_s,
                          u"-af"_s, u"aecho=0.8:0.9:40:0.5"_s, u"-ac"_s, channels, u"-c:a"_s, codec, packed}),
                0);
            ASSERT_EQ(convert({u"-i"_s, packed, u"-c:a"_s, u"pcm_s16le"_s, plain}), 0);
            const auto ours = ReadWaveFile(packed), theirs = ReadWaveFile(plain);
            ASSERT_TRUE(ours && theirs) << codec.toStdString();
            ASSERT_EQ(ours->clip.Format(), theirs->clip.Format());
            ASSERT_GE(ours->clip.FrameCount(), theirs->clip.FrameCount());
            int furthest = 0;
            for (size_t i = 0; i < theirs->clip.Samples().size(); ++i)
                furthest = std::max(furthest, std::abs(ours->clip.Samples()[i] - theirs->clip.Samples()[i]));
            EXPECT_LT(furthest, 64) << codec.toStdString();
        }
}

} // namespace
