#include "Common/PlugIns/PlugIn.h"

#include "Common/PlugIns/CodecLease.h"
#include "Common/PlugIns/ID_PlugIn.h"
#include "Common/PlugIns/Worker/CPacket.h"

#include <QFile>

namespace orv {

int PlugIn::FindFormat(uint32_t code) const
{
    for (size_t i = 0; i < m_formats.size(); ++i)
        if (m_formats[i].code == code)
            return int(i);
    return -1;
}

bool ID_PlugIn::IsRaw() const
{
    return m_name.contains(QLatin1String("RAW Plug-in"), Qt::CaseInsensitive)
        || m_name.contains(QLatin1String("GoZez Image Format"), Qt::CaseInsensitive);
}

QString ID_PlugIn::GetErrorText(int code) const
{
    constexpr int FirstOwn = -1000;
    if (code > FirstOwn)
        return {};
    CodecLease lease;
    CPacket answer;
    const CPacket question = std::move(
        CPacket().Put(WorkerCall::ErrorText).PutText(QFile::encodeName(m_path).toStdString()).Put(int32_t(code)));
    return lease.Call(question, answer) == ORV_OK ? QString::fromStdString(answer.GetText()) : QString();
}

} // namespace orv
