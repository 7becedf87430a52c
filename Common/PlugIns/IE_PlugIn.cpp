#include "Common/PlugIns/IE_PlugIn.h"

#include "Common/Platform/FileName.h"
#include "Common/PlugIns/Worker/CModules.h"
#include "Common/PlugIns/Worker/CPacket.h"

namespace orv {

const orv_encoder* IE_PlugIn::GetTable() const
{
    static auto* const modules = new CModules; // encoders may still run while the program ends
    return modules->Load(ToFileBytes(GetPath())).encoder;
}

QByteArray IE_PlugIn::GetDefaultEncodeParams(uint32_t code) const
{
    const orv_encoder* table = GetTable();
    QByteArray options(table ? qsizetype(table->options_size(code)) : 0, 0);
    return options.isEmpty() || table->options_default(code, options.data()) != ORV_OK ? QByteArray() : options;
}

std::span<const orv_option> IE_PlugIn::GetEncodeOptions(uint32_t code) const
{
    const orv_encoder* table = GetTable();
    uint32_t count = 0;
    const orv_option* options = table ? table->options(code, &count) : nullptr;
    return {options, count};
}

std::vector<int> IE_PlugIn::GetValidPixelFormats(uint32_t code, const QByteArray& options) const
{
    const orv_encoder* table = GetTable();
    std::array<uint32_t, 30> formats{};
    uint32_t count = formats.size();
    if (!table
        || table->pixel_formats(code, options.isEmpty() ? nullptr : options.constData(), &count, formats.data())
            != ORV_OK)
        return {};
    return {formats.begin(), formats.begin() + std::min<size_t>(count, formats.size())};
}

std::unique_ptr<CEncoderHandle> IE_PlugIn::MakeHandle(int descriptor, uint32_t outputFlags) const
{
    const orv_encoder* table = GetTable();
    return table ? std::make_unique<CEncoderHandle>(*table, descriptor, outputFlags) : nullptr;
}

int IE_PlugIn::Transform(int from, int to, Turning turning, const PlugInProgress& progress) const
{
    CodecLease lease;
    CPacket answer;
    const std::array files{from, to};
    return AsEncoderResult(
        lease.Call(CPacket().Put(WorkerCall::Transform).PutText(ToFileBytes(GetPath())).Put(int32_t(turning)), answer,
            files, progress));
}

int IE_PlugIn::SetBlobs(
    uint32_t code, int from, int to, std::span<const PlugInBlob> blobs, const PlugInProgress& progress) const
{
    CPacket question, answer;
    question.Put(WorkerCall::SetBlobs).PutText(ToFileBytes(GetPath())).Put(code).Put(uint32_t(0));
    question.Put(uint32_t(blobs.size()));
    for (const PlugInBlob& blob : blobs)
        question.Put(blob.kind).PutText({blob.bytes.constData(), size_t(blob.bytes.size())});
    const std::array files{from, to};
    return AsEncoderResult(CodecLease().Call(question, answer, files, progress));
}

} // namespace orv
