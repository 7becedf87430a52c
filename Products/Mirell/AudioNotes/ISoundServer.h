// ISoundServer: the microphones and speakers of this computer. Its library is loaded when the first editor of audio
// notes opens; Module/ has the only implementation.
//
// All calls wait for the sound server, so they belong on workers. One object may be used by several of them.
#pragma once

#include "Common/Base/Result.h"
#include "Products/Mirell/AudioNotes/CSoundClip.h"

#include <functional>
#include <span>
#include <string>

struct SoundSource {
    std::string id, name;
    bool isUsual = false;
};

class ISoundServer {
public:
    virtual ~ISoundServer() = default;

    // Real microphones before those that only repeat what the speakers play.
    [[nodiscard]] virtual orv::Result<std::vector<SoundSource>> ListSources() = 0;

    // Until `take` answers false, which it is asked at least ten times a second, if need be without samples. What was
    // spoken until then is delivered all the same. A failure: the microphone can't be opened, or has gone.
    using Take = std::function<bool(std::span<const int16_t> samples)>;
    virtual orv::Result<> Record(const std::string& source, const SoundFormat& format, const Take& take) = 0;

    // Until its end is heard, or `goesOn` answers false. It gets the frame that is heard now.
    using GoesOn = std::function<bool(int64_t frame)>;
    virtual orv::Result<> Play(const CSoundClip& clip, const FrameRange& range, const GoesOn& goesOn) = 0;
};

// Null when the module or its library isn't there.
[[nodiscard]] ISoundServer* GetSoundServer();
