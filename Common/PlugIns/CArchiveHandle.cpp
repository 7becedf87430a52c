#include "Common/PlugIns/CArchiveHandle.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/PlugIns/Worker/CPacket.h"
#include "Common/Threads/ReleaseLater.h"

#include <mutex>
#include <thread>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace orv {

namespace {

const std::string& ModulePath()
{
    static const auto& path = *new std::string([] { // helpers may start until the very end
        const QString name = u"AM_Zip.apl"_s, file = GetProgramFolder() + u"/PlugIns/"_s + name;
        return FileExists(file) && PlugInSettings::Load().IsEnabled(name) ? ToFileBytes(file) : std::string();
    }());
    return path;
}

// The helper that waits for the next archive.
struct ReadyArchiveHelper {
    std::mutex lock; // guards the others
    std::unique_ptr<CodecLease> lease;
    bool isComing = false;

    static ReadyArchiveHelper& Get()
    {
        static auto* const ready = new ReadyArchiveHelper; // archives may be closed after everything else
        return *ready;
    }
};

void PrepareHelper()
{
    std::this_thread::sleep_for(300ms); // what made us expect an archive comes first
    auto lease = std::make_unique<CodecLease>(CodecLease::From::Fresh);
    CPacket answer;
    const int loaded = lease->Call(CPacket().Put(WorkerCall::Describe).PutText(ModulePath()), answer);
    ReadyArchiveHelper& ready = ReadyArchiveHelper::Get();
    const std::lock_guard guard(ready.lock);
    ready.isComing = false;
    if (loaded == PlugInOk)
        ready.lease = std::move(lease);
}

std::unique_ptr<CodecLease> TakeHelper()
{
    ReadyArchiveHelper& ready = ReadyArchiveHelper::Get();
    std::unique_ptr<CodecLease> lease;
    if (const std::lock_guard guard(ready.lock); !CodecLease::IsInBackground())
        lease = std::move(ready.lease);
    return lease ? std::move(lease) : std::make_unique<CodecLease>();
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

void CArchiveHandle::Expect()
{
    if (CodecLease::IsInBackground() || !HasModule()) // it would be as slow as who asks
        return;
    ReadyArchiveHelper& ready = ReadyArchiveHelper::Get();
    {
        const std::lock_guard guard(ready.lock);
        if (ready.lease || std::exchange(ready.isComing, true))
            return;
    }
    ReleaseLater({nullptr, [](void*) { PrepareHelper(); }}); // beside us
}

CArchiveHandle::CArchiveHandle()
    : m_pLease(TakeHelper())
{
}

CArchiveHandle::~CArchiveHandle()
{
    m_pLease->Tell(CPacket().Put(WorkerCall::Close));
}

int CArchiveHandle::Open(int descriptor)
{
    if (!HasModule())
        return PlugInMissingFunction;
    const auto open = [&] {
        CPacket answer;
        return m_pLease->Call(CPacket().Put(WorkerCall::OpenArchive).PutText(ModulePath()), answer, {&descriptor, 1});
    };
    if (const int result = open(); result != CodecLease::Crashed)
        return result;
    m_pLease = std::make_unique<CodecLease>(CodecLease::From::Fresh); // the one that waited may have been killed
    return open();
}

int CArchiveHandle::List(std::vector<Member>& members, uint32_t& flags, const PlugInProgress& progress)
{
    CPacket answer;
    const int result = m_pLease->Call(CPacket().Put(WorkerCall::ListArchive), answer, {}, progress);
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
    return m_pLease->Call(CPacket().Put(WorkerCall::ExtractMember).Put(member).PutText(password.toStdString()), answer,
        {&target, 1}, progress);
}

int CArchiveHandle::ExtractAll(std::span<const uint64_t> offsets, int target, const PlugInProgress& progress)
{
    CPacket answer;
    return m_pLease->Call(
        CPacket().Put(WorkerCall::ExtractAll).PutBytes(BytesOf(offsets)), answer, {&target, 1}, progress);
}

int CArchiveHandle::NoteChange(const Change& change)
{
    CPacket question, answer;
    question.Put(WorkerCall::NoteChange).Put(change.kind).Put(change.member).Put(change.modified).PutText(change.path);
    const std::span<const int> files(&change.source, change.source >= 0 ? 1 : 0);
    return m_pLease->Call(question, answer, files);
}

int CArchiveHandle::Rewrite(const QString& password, int target, const PlugInProgress& progress)
{
    CPacket question, answer;
    question.Put(WorkerCall::RewriteArchive).PutText(ModulePath()).PutText(password.toStdString());
    return m_pLease->Call(question, answer, {&target, 1}, progress);
}

} // namespace orv
