// Decoding pages of an Image, at once and in steps.
#include "Common/RImage/DecoderSession.h"
#include "Common/RImage/Private/ImagePage.h"

namespace orv {

using Clock = std::chrono::steady_clock;

// Starts the current page. The session exists from here on.
int Image::BeginPage(const DecodeParams& params, const RImage::CDecodeImageCancel* cancel)
{
    if (const int result = ReadPageInfo(m_currentPage))
        return result;
    ClearPage(m_currentPage);
    PageDecodeRequest request;
    request.page = uint32_t(m_currentPage);
    request.params = params;
    request.turnUpright = FindPage(-1)->isTurned;
    request.isRaw = m_decoder->IsRaw() && !(FindPage(-1)->info.flags & ORV_P_PREVIEW_ONLY);
    if (!params.rawForDevelop) {
        request.developSettings = FindPage(-1)->developSettings;
        request.developedVariant = FindPage(-1)->developedVariant;
    }
    request.cancel = cancel;
    {
        const std::lock_guard guard(m_lock);
        m_session = std::make_unique<DecoderSession>(*m_handle);
    }
    return m_session->Begin(request);
}

void Image::TakeResult(int result)
{
    Page& page = *FindPage(-1);
    const CDIBPtr dib = m_session->GetDIB();
    if (dib.IsEmpty())
        return;
    (dib->Is16BitPerChannel() ? page.deepDib : page.dib) = dib;
    page.isDecoded = result == PlugInOk; // of a damaged file the part that could be read stays
    page.isFromPreview = m_session->IsFromPreview();
    page.raw = m_session->GetRAWRenderSettings();
}

bool Image::DecodeWith(const DecodeParams& params, const RImage::CDecodeImageCancel* cancel)
{
    if (IsDecodingInSteps())
        return false;
    m_decodeMode = params.mode;
    m_decodeStart = Clock::now();
    m_lastError = OpenDecoder();
    const int first = params.allPages ? 0 : m_currentPage;
    const int shown = m_currentPage;
    for (m_currentPage = first; m_lastError == PlugInOk; ++m_currentPage) {
        const int known = ReadPageInfo(m_currentPage);
        if (known != PlugInOk) { // behind the last page
            m_lastError = params.allPages && m_currentPage > 0 ? PlugInOk : known;
            break;
        }
        m_lastError = BeginPage(params, cancel);
        if (m_lastError == PlugInOk)
            m_lastError = m_session->DecodeAll();
        TakeResult(m_lastError);
        if (!params.allPages)
            break;
    }
    m_currentPage = shown;
    const int result = m_lastError;
    CloseDecoder();
    m_infoRead = true;
    m_decodeTime = int(std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - m_decodeStart).count());
    return result == PlugInOk;
}

bool Image::Decode(const DecodeParams& params)
{
    return DecodeWith(params, nullptr);
}

bool Image::DecodeInSteps(const DecodeParams& params, bool* interrupted, const RImage::CDecodeImageCancel* cancel)
{
    const bool done = DecodeWith(params, cancel);
    if (interrupted)
        *interrupted = m_lastError == PlugInCancelled;
    return done;
}

bool Image::CanDecodeInSteps()
{
    return GetFormatID() != FormatId("GIF");
}

bool Image::BeginStepDecode(const DecodeParams& params)
{
    if (IsDecodingInSteps())
        return false;
    m_stepParams = params;
    m_decodeMode = params.mode;
    m_decodeStart = Clock::now();
    m_decodeTime = 0;
    m_lastError = OpenDecoder();
    if (m_lastError == PlugInOk)
        m_lastError = BeginPage(m_stepParams, nullptr);
    if (m_lastError != PlugInOk) {
        CloseDecoder();
        return false;
    }
    TakeResult(PlugInFailed); // the buffer that fills from now on
    return true;
}

bool Image::DecodeStep(int rows, std::vector<QRect>* updated)
{
    if (!IsDecodingInSteps()) {
        m_lastError = PlugInWrongState;
        return false;
    }
    m_lastError = m_session->DecodeRows(rows, updated);
    if (m_lastError != PlugInOk || m_session->GetProgress() < 10000)
        return m_lastError == PlugInOk;

    TakeResult(PlugInOk);
    if (m_stepParams.allPages && m_currentPage + 1 < int(m_info.pages)) {
        ++m_currentPage;
        m_lastError = BeginPage(m_stepParams, nullptr);
        if (m_lastError == PlugInOk)
            TakeResult(PlugInFailed);
        else
            --m_currentPage;
    }
    return m_lastError == PlugInOk;
}

int Image::EndStepDecode(bool keepIncomplete)
{
    if (!IsDecodingInSteps())
        return PlugInWrongState;
    if (m_session->GetProgress() < 10000 && !keepIncomplete)
        ClearPage(m_currentPage);
    CloseDecoder();
    m_infoRead = true;
    m_decodeTime = int(std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - m_decodeStart).count());
    return PlugInOk;
}

bool Image::IsDecodingInSteps() const
{
    const std::lock_guard guard(m_lock);
    return m_session != nullptr;
}

int Image::GetDecodeProgress() const
{
    const std::lock_guard guard(m_lock);
    return m_session ? m_session->GetProgress() : IsPageLoaded() ? 10000 : 0;
}

bool Image::IsDecodeComplete() const
{
    return GetDecodeProgress() == 10000;
}

int Image::GetDecodeTime() const
{
    return IsDecodingInSteps() ? 0 : m_decodeTime;
}

QRect Image::GetDecodedRect() const
{
    const std::lock_guard guard(m_lock);
    if (m_session)
        return m_session->GetDecodedRect();
    const Page* page = FindPage(-1);
    return page && page->Decoded() ? page->Decoded()->GetRect() : QRect();
}

} // namespace orv
