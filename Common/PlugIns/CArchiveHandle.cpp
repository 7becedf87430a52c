#include "Common/PlugIns/CArchiveHandle.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/PlugIns/Worker/CPacket.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

const std::string& ModulePath()
{
    static const std::string path = [] {
        const QString name = u"AM_Zip.apl"_s, file = GetProgramFolder() + u"/PlugIns/"_s + name;
        return FileExists(file) && PlugInSettings::Load().IsEnabled(name) ? ToFileBytes(file) : std::string();
    }();
    return path;
}

std::span<const uint8_t> BytesOf(std::span<const uint64_t> numbers)
{
    return {reinterpret_cast<const uint8_t*>(numbers.data()), numbers.size_bytes()};
}

} // namespace

bool CArchiveHandle::HasModule()
{
    return !ModulePath().empty();
}

CArchiveHandle::~CArchiveHandle()
{
    m_lease.Tell(CPacket().Put(WorkerCall::Close));
}

int CArchiveHandle::Open(int descriptor)
{
    if (!HasModule())
        return PlugInMissingFunction;
    CPacket answer;
    return m_lease.Call(CPacket().Put(WorkerCall::OpenArchive).PutText(ModulePath()), answer, {&descriptor, 1});
}

int CArchiveHandle::List(std::vector<Member>& members, uint32_t& flags, const PlugInProgress& progress)
{
    CPacket answer;
    const int result = m_lease.Call(CPacket().Put(WorkerCall::ListArchive), answer, {}, progress);
    if (result != PlugInOk)
        return result;
    flags = answer.Get<uint32_t>();
    for (;;) {
        Member member;
        member.flags = answer.Get<uint32_t>();
        member.path = answer.GetText();
        member.length = answer.Get<uint64_t>();
        member.modified = answer.Get<int64_t>();
        if (answer.IsBroken())
            return PlugInOk; // the end
        members.push_back(std::move(member));
    }
}

int CArchiveHandle::Extract(uint32_t member, const QString& password, int target, const PlugInProgress& progress)
{
    CPacket answer;
    return m_lease.Call(CPacket().Put(WorkerCall::ExtractMember).Put(member).PutText(password.toStdString()), answer,
        {&target, 1}, progress);
}

int CArchiveHandle::ExtractAll(std::span<const uint64_t> offsets, int target, const PlugInProgress& progress)
{
    CPacket answer;
    return m_lease.Call(
        CPacket().Put(WorkerCall::ExtractAll).PutBytes(BytesOf(offsets)), answer, {&target, 1}, progress);
}

int CArchiveHandle::NoteChange(const Change& change)
{
    CPacket question, answer;
    question.Put(WorkerCall::NoteChange).Put(change.kind).Put(change.member).Put(change.modified).PutText(change.path);
    const std::span<const int> files(&change.source, change.source >= 0 ? 1 : 0);
    return m_lease.Call(question, answer, files);
}

int CArchiveHandle::Rewrite(const QString& password, int target, const PlugInProgress& progress)
{
    CPacket question, answer;
    question.Put(WorkerCall::RewriteArchive).PutText(ModulePath()).PutText(password.toStdString());
    return m_lease.Call(question, answer, {&target, 1}, progress);
}

} // namespace orv
