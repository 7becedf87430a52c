#include "Common/PlugIns/CPageCopier.h"

#include "Common/Platform/FileName.h"
#include "Common/PlugIns/IE_PlugIn.h"
#include "Common/PlugIns/Worker/CPacket.h"

namespace orv {

CPageCopier::~CPageCopier()
{
    m_lease.Tell(CPacket().Put(WorkerCall::Close));
}

int CPageCopier::Start(const IE_PlugIn& encoder, uint32_t format, int target)
{
    CPacket answer;
    return AsEncoderResult(
        m_lease.Call(CPacket().Put(WorkerCall::StartEncode).PutText(ToFileBytes(encoder.GetPath())).Put(format), answer,
            {&target, 1}));
}

int CPageCopier::CopyPage(int source, int page, const PlugInProgress& progress)
{
    CPacket answer;
    return AsEncoderResult(
        m_lease.Call(CPacket().Put(WorkerCall::CopyPage).Put(uint32_t(page)), answer, {&source, 1}, progress));
}

int CPageCopier::Finish()
{
    CPacket answer;
    return AsEncoderResult(m_lease.Call(CPacket().Put(WorkerCall::FinishEncode), answer));
}

} // namespace orv
