// DecoderSession: decodes one page through a decoder into a pixel buffer of the wanted size, upright.
//
// The one place that turns pictures, picks embedded previews and reduces while rows arrive, so that no full-size
// buffer is needed for a small picture. Image makes one for each decode. Used by one thread; GetProgress and
// GetDecodedRect may be asked by others.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/DecodeParams.h"
#include "Common/PlugIns/CDecoderHandle.h"

#include <QRect>

#include <memory>
#include <vector>

namespace orv {

struct RAWRenderSettings;

constexpr uint32_t PageIsScalable = 0x10; // a page information flag: a drawing, decoded at any size

struct PageDecodeRequest {
    uint32_t page = 0;
    DecodeParams params;
    bool turnUpright = true;
    bool isRaw = false; // the decoder has a sensor's values
    QString developSettings, developedVariant;
    const RImage::CDecodeImageCancel* cancel = nullptr;
};

class DecoderSession {
public:
    explicit DecoderSession(CDecoderHandle& handle);
    ~DecoderSession();

    // All functions answer 0 or a PlugInError. The buffer exists from Begin on and fills as rows arrive, until
    // GetProgress answers 10000. After a failure, what could be read is kept.
    int Begin(const PageDecodeRequest& request);
    int BeginPreview(const PageDecodeRequest& request); // only the picture inside the file, whole
    int DecodeRows(int rows, std::vector<QRect>* updated = nullptr);
    int DecodeAll();
    void End();

    [[nodiscard]] int GetProgress() const; // 0 to 10000
    [[nodiscard]] QRect GetDecodedRect() const;

    [[nodiscard]] CDIBPtr GetDIB() const;
    [[nodiscard]] std::shared_ptr<const RAWRenderSettings> GetRAWRenderSettings() const; // with rawForDevelop
    [[nodiscard]] bool IsFromPreview() const;

private:
    int Open(const PageDecodeRequest& request);

    struct State;
    std::unique_ptr<State> m_state;
};

} // namespace orv
