// The helper's work on archives.
#include "Common/PlugIns/Worker/CWorker.h"
#include "Common/PlugIns/Worker/FileStreams.h"

#include <sys/resource.h>
#include <sys/stat.h>

namespace orv {

void CWorker::CloseArchive()
{
    if (m_archive.handle)
        m_archive.table->close(m_archive.handle);
    m_archive = {};
}

void CWorker::OpenArchive(CPacket& packet)
{
    CloseArchive();
    m_archive.table = m_modules.Load(packet.GetText()).archive;
    if (!m_archive.table)
        return Answer(ORV_E_MISSING);
    if (packet.files.empty())
        return Answer(ORV_E_ARGUMENT);
    m_archive.file = std::move(packet.files.front());
    const orv_input input = InputOfFile(m_archive.file.Get());
    Answer(m_archive.table->open(&input, &m_archive.handle));
}

void CWorker::ListArchive()
{
    if (!m_archive.handle)
        return Answer(ORV_E_STATE);
    CPacket members;
    uint32_t flags = 0;
    const int result = m_archive.table->list(
        m_archive.handle,
        [](void* context, const orv_member* member) {
            static_cast<CPacket*>(context)
                ->Put(member->flags)
                .PutText(member->path)
                .Put(member->length)
                .Put(member->modified);
            return 1;
        },
        &members, &flags, &m_progress);
    Answer(result, std::move(CPacket().Put(flags).PutRest(members.GetRest())));
}

void CWorker::ExtractMember(CPacket& packet)
{
    const auto member = packet.Get<uint32_t>();
    const std::string password = packet.GetText();
    if (!m_archive.handle || packet.files.empty())
        return Answer(ORV_E_STATE);
    PipeOutput pipe{packet.files.front().Get(), m_progress};
    struct stat target { };
    const bool isPipe = fstat(pipe.descriptor, &target) == 0 && S_ISFIFO(target.st_mode);
    const orv_output output = isPipe ? OutputToPipe(pipe) : OutputToFile(pipe.descriptor);
    Answer(m_archive.table->extract(m_archive.handle, member, password.c_str(), &output, &m_progress));
}

void CWorker::ExtractAll(CPacket& packet)
{
    const auto bytes = packet.GetBytes();
    std::vector<uint64_t> offsets(bytes.size() / sizeof(uint64_t));
    std::memcpy(offsets.data(), bytes.data(), offsets.size() * sizeof(uint64_t));
    offsets.push_back(UINT64_MAX);
    if (!m_archive.handle || packet.files.empty() || offsets.size() < 2)
        return Answer(ORV_E_STATE);
    const orv_output output = OutputToFile(packet.files.front().Get());
    Answer(m_archive.table->extract_all(m_archive.handle, offsets.data(), &output, &m_progress));
}

void CWorker::NoteChange(CPacket& packet)
{
    if (m_archive.changes.empty()) { // each added file stays open until the archive is written
        rlimit limit{};
        getrlimit(RLIMIT_NOFILE, &limit);
        limit.rlim_cur = limit.rlim_max;
        setrlimit(RLIMIT_NOFILE, &limit);
    }
    ArchiveChange& noted = m_archive.changes.emplace_back();
    noted.change.size = sizeof(orv_change);
    noted.change.kind = packet.Get<uint32_t>();
    noted.change.member = packet.Get<uint32_t>();
    noted.change.modified = packet.Get<int64_t>();
    noted.path = packet.GetText();
    if (!packet.files.empty())
        noted.file = std::move(packet.files.front());
    Answer(packet.IsBroken() || (noted.change.kind == ORV_C_ADD && !noted.file) ? ORV_E_ARGUMENT : ORV_OK);
}

void CWorker::RewriteArchive(CPacket& packet)
{
    const orv_archive* const table = m_modules.Load(packet.GetText()).archive;
    const std::string password = packet.GetText();
    if (!table || packet.files.empty())
        return Answer(table ? ORV_E_ARGUMENT : ORV_E_MISSING);
    std::vector<orv_change> changes;
    for (ArchiveChange& noted : m_archive.changes) {
        noted.change.path = noted.path.c_str();
        if (noted.file) {
            noted.input = InputOfFile(noted.file.Get());
            noted.change.in = &noted.input;
        }
        changes.push_back(noted.change);
    }
    const orv_output output = OutputToFile(packet.files.front().Get());
    const int result = table->rewrite(
        m_archive.handle, changes.data(), uint32_t(changes.size()), password.c_str(), &output, &m_progress);
    CloseArchive();
    Answer(result);
}

} // namespace orv
