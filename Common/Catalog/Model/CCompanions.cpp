#include "Common/Catalog/Model/CCompanions.h"

#include "Common/Metadata/KeptOriginals.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

namespace {

// What was there goes with its picture, also what lies beside its original.
bool GoesWithReplaced(const RelatedFile& file, const QString& picture)
{
    return file.relation == Relation::Original && orv::FileExists(picture) && !HasOriginalOfAnother(picture);
}

} // namespace

bool IsOtherSpelling(const QString& path, const QString& other)
{
    const auto first = orv::GetFileInfo(path), second = orv::GetFileInfo(other);
    return path.compare(other, Qt::CaseInsensitive) == 0 && first && second && first->isLink == second->isLink
        && orv::IsSameFile(path, other);
}

CCompanions::CCompanions(
    const std::vector<RelatedFile>& related, const QString& picture, const QString& target, Going going)
    : m_target(target)
    , m_going(going)
{
    const bool staysInFolder = orv::IsSameFile(orv::GetParentPath(picture), orv::GetParentPath(target));
    for (const RelatedFile& file : related) {
        const QString path = GetRelatedNewPath(file, picture, target);
        const bool isThere = staysInFolder && orv::GetFileNamePart(path) == orv::GetFileNamePart(file.path);
        // "x.xmp" and "x.CR2.xmp" would both be "x.jpg.xmp": the first one is the one that counts.
        if (!path.isEmpty() && !isThere && std::ranges::find(m_files, path, &Companion::target) == m_files.end())
            m_files.push_back({file, path});
    }
}

CCompanions::~CCompanions()
{
    for (const Companion& file : m_files)
        if (file.isPlaced && !m_hasArrived)
            static_cast<void>(orv::DeleteFile(file.target)); // else it is there twice
}

QString CCompanions::FindOfAnotherPicture() const
{
    for (const Companion& file : m_files)
        if (orv::FileExists(file.target) ? BelongsToAnotherPicture(file.target, m_target)
                    && !GoesWithReplaced(file, m_target) && !orv::HaveSameContents(file.path, file.target)
                                         : WouldGoToCameraFile(file.target, m_target))
            return file.target;
    for (const QString& there : FindSidecarsTakenOverBy(m_target))
        if (std::ranges::find(m_files, there, &Companion::target) == m_files.end())
            return there;
    return {};
}

orv::Result<> CCompanions::GoAhead(const std::function<orv::Result<>(const QString& path)>& discard)
{
    for (Companion& file : m_files) {
        if (file.isPlaced || IsOtherSpelling(file.path, file.target))
            continue;
        if (orv::FileExists(file.target)) {
            if (file.relation == Relation::Beside && orv::HaveSameContents(file.path, file.target))
                continue; // it came with the other picture that it belongs to
            if (auto discarded = discard(file.target); !discarded)
                return discarded;
        }
        auto placed = orv::CreateFolders(orv::GetParentPath(file.target));
        if (placed)
            placed = Leaves(file) ? orv::AddSecondName(file.path, file.target) : orv::CopyFile(file.path, file.target);
        if (!placed)
            return placed;
        file.isPlaced = true;
    }
    return {};
}

orv::Result<> CCompanions::LeaveOldPlace(const Companion& file) const
{
    return !file.isPlaced && IsOtherSpelling(file.path, file.target)
        ? orv::RenameFile(file.path, file.target, orv::IfThere::Replace)
        : orv::DeleteFile(file.path);
}
