#include "Products/Mirell/Online/Model/COnlineSyncList.h"

#include "Products/Mirell/Online/Model/COnlineFile.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using Pair = COnlineSyncFolderRec;

namespace {

const QString s_header = u"ORVONLINE_SYNCLIST_VER1.2"_s, s_end = u"END"_s;

int Find(const std::map<int, Pair>& pairs, QString Pair::*path, const QString& wanted)
{
    const auto found = std::ranges::find_if(
        pairs, [&](const auto& pair) { return pair.second.*path == wanted && !wanted.isEmpty(); });
    return found == pairs.end() ? 0 : found->first;
}

} // namespace

int COnlineSyncList::Add(const Pair& pair)
{
    int id = 1;
    while (m_pairs.contains(id))
        ++id;
    m_pairs[id] = pair;
    return id;
}

void COnlineSyncList::Update(int id, const Pair& pair)
{
    if (const auto found = m_pairs.find(id); found != m_pairs.end())
        found->second = pair;
}

int COnlineSyncList::FindByLocalPath(const QString& path) const
{
    return Find(m_pairs, &Pair::localPath, path);
}

int COnlineSyncList::FindByOnlinePath(const QString& path) const
{
    return Find(m_pairs, &Pair::onlinePath, path);
}

int COnlineSyncList::FindFirstUploader(int id) const
{
    const Pair& pair = Get(id);
    if (pair.direction != Pair::Direction::Down)
        for (const auto& [other, before] : m_pairs)
            if (other < id && before.direction != Pair::Direction::Down && before.localPath != pair.localPath
                && before.onlinePath.compare(pair.onlinePath, Qt::CaseInsensitive) == 0)
                return other;
    return id;
}

std::vector<int> COnlineSyncList::GetIds() const
{
    std::vector<int> ids;
    for (const auto& [id, pair] : m_pairs)
        ids.push_back(id);
    return ids;
}

QByteArray COnlineSyncList::ToBytes() const
{
    COnlineFileWriter file;
    file.Put(s_header).Put(int32_t(m_pairs.size()));
    for (const auto& [id, pair] : m_pairs)
        file.Put(pair.localPath)
            .Put(pair.onlinePath)
            .Put(int32_t(pair.direction))
            .Put(int32_t(pair.mirrors))
            .Put(pair.uploadType)
            .Put(pair.lastUploadType)
            .Put(pair.lastSynchronised);
    file.Put(s_end);
    int32_t number = 0;
    for (const auto& [id, pair] : m_pairs) {
        for (const QString& name : pair.toldFilms + pair.kept)
            file.Put(number).Put(name);
        ++number;
    }
    return file.GetBytes();
}

bool COnlineSyncList::FromBytes(const QByteArray& bytes)
{
    Clear();
    if (bytes.isEmpty())
        return true;
    COnlineFileReader file(bytes);
    std::vector<Pair> pairs;
    if (file.GetText() == s_header)
        for (int32_t count = file.GetNumber(); count > 0 && !file.IsBroken(); --count) {
            Pair& pair = pairs.emplace_back();
            pair.localPath = file.GetText();
            pair.onlinePath = file.GetText();
            pair.direction = Pair::Direction(std::clamp(file.GetNumber(), 1, 3));
            pair.mirrors = file.GetNumber() != 0;
            pair.uploadType = file.GetNumber();
            pair.lastUploadType = file.GetNumber();
            pair.lastSynchronised = file.GetText();
        }
    if (file.GetText() != s_end || file.IsBroken())
        return false;
    for (int32_t number = file.GetNumber(); !file.IsBroken(); number = file.GetNumber())
        if (const QString name = file.GetText(); size_t(number) < pairs.size())
            (name.startsWith(u'/') ? pairs[size_t(number)].toldFilms : pairs[size_t(number)].kept) << name;
    for (const Pair& pair : pairs)
        Add(pair);
    return true;
}
