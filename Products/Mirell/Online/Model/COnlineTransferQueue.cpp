#include "Products/Mirell/Online/Model/COnlineTransferQueue.h"

#include "Common/Platform/Files.h"
#include "Products/Mirell/Online/Model/COnlineFile.h"

#include <algorithm>
#include <ranges>

using namespace Qt::StringLiterals;
using enum OnlineTransferState;

namespace {

constexpr int s_builtFromSize = 16;
constexpr int32_t s_hasPackage = 1;          // an upload
constexpr uint64_t s_mostBytes = UINT32_MAX; // that the file can tell
const QString s_header = u"ORVONLINE_TRANSFERQUEUE_VER6"_s, s_end = u"END"_s;

} // namespace

int COnlineTransferQueue::CountIn(std::initializer_list<OnlineTransferState> states) const
{
    return int(std::ranges::count_if(
        m_entries, [&](const auto& entry) { return std::ranges::count(states, entry.second.state) > 0; }));
}

std::vector<uint32_t> COnlineTransferQueue::GetIdsIn(std::initializer_list<OnlineTransferState> states) const
{
    std::vector<uint32_t> ids;
    for (const auto& [id, entry] : m_entries)
        if (std::ranges::count(states, entry.state) > 0)
            ids.push_back(id);
    return ids;
}

std::vector<uint32_t> COnlineTransferQueue::GetIds() const
{
    const auto ids = std::views::keys(m_entries);
    return {ids.begin(), ids.end()};
}

COnlineTransferQueue::Unfinished COnlineTransferQueue::GetUnfinished() const
{
    Unfinished unfinished;
    for (const auto& [id, entry] : m_entries)
        if (entry.state != Finished)
            unfinished.try_emplace({entry.localPath, entry.onlinePath}, id);
    return unfinished;
}

uint32_t COnlineTransferQueue::Add(COnlineTransferEntry entry)
{
    m_entries.emplace(++m_lastId, std::move(entry));
    Touch();
    return m_lastId;
}

COnlineTransferEntry* COnlineTransferQueue::Find(uint32_t id)
{
    const auto found = m_entries.find(id);
    return found == m_entries.end() ? nullptr : &found->second;
}

void COnlineTransferQueue::Remove(uint32_t id)
{
    m_entries.erase(id);
    Touch();
}

// In the file, a download has the place that it comes from first.
QByteArray COnlineTransferQueue::ToBytes() const
{
    const std::vector<uint32_t> ids = GetIdsIn({Failed, Waiting, Paused, Transferring, Pausing});
    const bool isUpload = m_kind == TransferKind::Upload;
    COnlineFileWriter file;
    file.Put(s_header).Put(int32_t(ids.size()));
    for (const uint32_t id : ids) {
        const COnlineTransferEntry& entry = m_entries.at(id);
        const QByteArray blocks = entry.blocks.Export();
        file.Put(id)
            .Put(isUpload ? entry.localPath : entry.onlinePath)
            .Put(isUpload ? entry.packagePath : entry.servicePackage)
            .Put(isUpload ? entry.onlinePath : entry.localPath)
            .Put(isUpload ? entry.arrivals + u'/' + entry.replaces : entry.packagePath)
            .Put(isUpload && !entry.packagePath.isEmpty() ? s_hasPackage : 0)
            .Put(int32_t(entry.state == Failed ? Failed : Paused))
            .Put(entry.batch)
            .Put(uint32_t(std::min<uint64_t>(uint64_t(entry.totalBytes), s_mostBytes)))
            .Put(uint32_t(std::min<uint64_t>(uint64_t(entry.doneBytes), s_mostBytes)))
            .Put(int32_t(entry.uploadType))
            .Put(entry.builtFrom.toLatin1().leftJustified(s_builtFromSize, '\0', true))
            .Put(int32_t(blocks.size()))
            .Put(blocks);
    }
    return file.Put(s_end).GetBytes();
}

std::optional<std::vector<COnlineTransferEntry>> COnlineTransferQueue::FromBytes(
    TransferKind kind, const QByteArray& bytes)
{
    std::vector<COnlineTransferEntry> entries;
    if (bytes.isEmpty())
        return entries;
    COnlineFileReader file(bytes);
    const bool isUpload = kind == TransferKind::Upload;
    if (file.GetText() == s_header)
        for (int32_t count = file.GetNumber(); count > 0 && !file.IsBroken(); --count) {
            COnlineTransferEntry& entry = entries.emplace_back();
            static_cast<void>(file.GetNumber());
            (isUpload ? entry.localPath : entry.onlinePath) = file.GetText();
            (isUpload ? entry.packagePath : entry.servicePackage) = file.GetText();
            (isUpload ? entry.onlinePath : entry.localPath) = file.GetText();
            const QString more = file.GetText();
            static_cast<void>(file.GetNumber());
            const auto state = OnlineTransferState(file.GetNumber());
            entry.state = IsOver(state) ? state : Paused;
            entry.batch = file.GetNumber();
            entry.totalBytes = uint32_t(file.GetNumber());
            entry.doneBytes = uint32_t(file.GetNumber());
            entry.uploadType = UploadType(std::clamp(file.GetNumber(), 2, 5));
            entry.builtFrom = QString::fromLatin1(file.GetBytes(s_builtFromSize).constData());
            const QByteArray blocks = file.GetBytes(uint32_t(file.GetNumber()));
            if (!isUpload) {
                entry.packagePath = more;
            } else {
                entry.arrivals = more.section(u'/', 0, -2);
                entry.replaces = more.section(u'/', -1);
            }
            if (!blocks.isEmpty() && !entry.blocks.Import(blocks))
                entry.doneBytes = 0;
        }
    if (file.GetText() != s_end || file.IsBroken())
        return {};
    std::erase_if(entries, [](const auto& entry) { return entry.state == Finished || entry.state == Cancelled; });
    for (COnlineTransferEntry& entry : entries) {
        // A package that isn't there any more, or another one, is built or fetched anew.
        const bool isSentItself = isUpload && entry.packagePath.isEmpty() && !entry.builtFrom.isEmpty();
        const auto info = orv::GetFileInfo(isSentItself ? entry.localPath : entry.packagePath);
        const bool isHuge = info && info->size > s_mostBytes; // then only the number of blocks tells its size
        if (!info || (isUpload && std::min(info->size, s_mostBytes) != uint64_t(entry.totalBytes))
            || (isHuge && entry.blocks.GetCount() != BlockStateArray::CountFor(info->size))) {
            entry.blocks = {};
            entry.doneBytes = 0;
            if (isUpload)
                entry.packagePath.clear();
        } else if (isHuge) {
            entry.totalBytes = int64_t(info->size);
            entry.doneBytes = int64_t(std::min(entry.blocks.CountDone() * BlockStateArray::BlockSize, info->size));
        }
    }
    return entries;
}
