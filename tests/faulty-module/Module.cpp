// A decoder that does what its file says: "FLT crash", "FLT hang" ... With other words it delivers one grey pixel.
#define ORV_PLUGIN_BUILD
#include "Common/Codecs/Module.h"

#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <string>

namespace {

constexpr int OwnError = -1001;

class CFaultyDecoder : public orv::CDecoder {
public:
    explicit CFaultyDecoder(const orv::CInput& input)
    {
        const auto bytes = input.Read(4, input.Size());
        m_order.assign(bytes.begin(), bytes.end());
    }

    [[nodiscard]] int ReadHeader() const
    {
        if (m_order == "crash at once")
            std::abort();
        return ORV_OK;
    }

    int GetPageInfo(uint32_t, orv_page_info& info) override
    {
        info.width = info.height = 1;
        return ORV_OK;
    }

    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        if (m_order == "crash")
            std::abort();
        if (m_order == "complain")
            return OwnError;
        while (m_order == "hang")
            pause();
        while (m_order == "eat memory")
            m_eaten.emplace_back(new char[1 << 28]); // never touched: the machine doesn't feel it
        for (uint32_t step = 0; m_order == "take long" && step < 150; ++step, usleep(10'000))
            what.progress.step(what.progress.ctx, step, 150);
        frame.width = frame.height = m_order == "be huge" ? 100'000 : 1;
        frame.format = 72;
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t, uint32_t, uint32_t& done) override
    {
        *to = 128;
        done = 1;
        return ORV_OK;
    }

private:
    std::string m_order;
    std::vector<std::unique_ptr<char[]>> m_eaten;
};

const orv::CodecReader s_reader{
    {0, ORV_CODE('F', 'L', 'T', 0), "Faulty", "Faulty pictures", "flt\0", -1, 0, 0},
    [](std::span<const uint8_t> head) { return int(head.size() > 4 && std::memcmp(head.data(), "FLT ", 4) == 0); },
    orv::OpenDecoder<CFaultyDecoder>,
};
constexpr std::array s_readers{&s_reader};

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* host)
{
    static orv_module module = orv::DescribeModule(ORV_DECODER, "Faults");
    module.api = ORV_API + API_AHEAD;
    const void* const answer = orv::AnswerQuery<s_readers>(module, api, kind, host);
    if (kind != ORV_DECODER || !answer)
        return answer;
    static orv_decoder decoder = *static_cast<const orv_decoder*>(answer);
    decoder.error_text = [](int code, char* to, size_t size) -> int {
        return code == OwnError && std::snprintf(to, size, "The colours don’t match.") > 0 ? ORV_OK : ORV_E_MISSING;
    };
    return &decoder;
}
