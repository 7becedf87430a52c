#include "reel/PictureList.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/NameOrder.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <algorithm>
#include <set>

using namespace orv;
using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto s_patience = 300ms; // of people who look at an empty frame
constexpr int s_firstCount = 10;

class CFolderScan {
public:
    CFolderScan(const FrameFolder& folder, const std::stop_token& stop,
        const std::function<void(const PictureList& some)>& tellFirst)
        : m_folder(folder)
        , m_stop(stop)
        , m_tellFirst(tellFirst)
    {
    }

    bool Read(const QString& path)
    {
        // A link may lead to a folder that holds it.
        const auto info = GetFileInfo(path);
        if (!info || !m_seen.insert({info->device, info->inode}).second)
            return false;
        QStringList subfolders;
        CFolderReader reader(path);
        while (!m_stop.stop_requested() && reader.Next()) {
            const QString name = reader.Name();
            if (const FileKind kind = reader.Kind(); kind == FileKind::Folder && m_folder.withSubfolders) {
                if (!m_folder.skipsHidden || !IsUsuallyHidden(name))
                    subfolders << name;
            } else if (kind == FileKind::File && IsFramePicture(PathCombine(path, name))) {
                m_paths << PathCombine(path, name);
                TellFirst();
            }
        }
        const bool isThere = reader.Outcome().has_value();
        for (const QString& name : subfolders)
            if (!m_stop.stop_requested())
                Read(PathCombine(path, name));
        return isThere;
    }

    QStringList& Paths() { return m_paths; }

private:
    void TellFirst()
    {
        if (!m_tellFirst || Clock::now() - m_begin < s_patience)
            return;
        QStringList some = m_paths.first(std::min<qsizetype>(m_paths.size(), s_firstCount));
        SortNames(some);
        std::exchange(m_tellFirst, {})(PictureList(m_folder.path, some));
    }

    const FrameFolder& m_folder;
    const std::stop_token& m_stop;
    std::function<void(const PictureList& some)> m_tellFirst;
    const Clock::time_point m_begin = Clock::now();
    std::set<std::pair<uint64_t, uint64_t>> m_seen; // folders, by device and inode
    QStringList m_paths;
};

} // namespace

PictureList::PictureList(const QString& folder, const QStringList& paths)
    : m_folder(ToFileBytes(folder))
{
    for (const QString& path : paths) {
        m_names += std::string_view(ToFileBytes(path)).substr(m_folder.size());
        m_ends.push_back(m_names.size());
    }
    m_names.shrink_to_fit();
    m_ends.shrink_to_fit();
}

QString PictureList::At(int index) const
{
    if (index < 0 || index >= Count())
        return {};
    const size_t begin = index == 0 ? 0 : m_ends[static_cast<size_t>(index) - 1];
    return FromFileBytes(m_folder + m_names.substr(begin, m_ends[static_cast<size_t>(index)] - begin));
}

int PictureList::FindPlace(const QString& path) const
{
    int first = 0, end = Count();
    while (first < end)
        if (const int middle = (first + end) / 2; CompareNamesLogically(At(middle), path) < 0)
            first = middle + 1;
        else
            end = middle;
    return first;
}

bool IsFramePicture(const QString& path)
{
    return (GetFormatFlags(path) & FormatImage) && !path.contains(u".thm"_s, Qt::CaseInsensitive);
}

ScanResult ScanFolder(const FrameFolder& folder, const std::stop_token& stop,
    const std::function<void(const PictureList& some)>& tellFirst)
{
    CFolderScan scan(folder, stop, tellFirst);
    const bool isThere = scan.Read(folder.path);
    QStringList& paths = scan.Paths();
    if (!stop.stop_requested())
        SortNames(paths);
    return {PictureList(folder.path, paths), isThere};
}
