#include "Products/Mirell/People/CPeopleModeDocument.h"

#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"

using Options = orv::CPeopleModeOptions;

namespace {

// What other programs have stored may be any number.
template<class Kind>
Kind ReadKind(orv::COptions& options, orv::Option<int> Options::*setting)
{
    return (*options.Get<Options>().Lock()).*setting == 1 ? Kind{1} : Kind{0};
}

template<class Kind>
bool Store(orv::COptions& options, orv::Option<int> Options::*setting, Kind kind)
{
    const auto group = options.Get<Options>().Lock();
    if ((*group).*setting == static_cast<int>(kind))
        return false;
    (*group).*setting = static_cast<int>(kind);
    group->Save();
    return true;
}

} // namespace

CPeopleModeDocument::CPeopleModeDocument(
    CDataManager& dataManager, orv::COptions& options, std::shared_ptr<CCatalogPeople> people)
    : m_dataManager(dataManager)
    , m_options(options)
    , m_people(std::move(people))
{
    Subscribe();
}

CPeopleModeDocument::~CPeopleModeDocument()
{
    m_port.Close();
    m_people->Persons().RemoveListener(m_personListener);
    m_people->Faces().RemoveListener(m_faceListener);
    m_people->Groups().RemoveObserver(m_groupListener);
}

void CPeopleModeDocument::Subscribe()
{
    const auto changed = [this](const auto&...) { AnnounceChange(); };
    m_personListener = m_people->Persons().AddListener({.personsLoaded = changed,
        .personAdded = changed,
        .personDeleted = changed,
        .personRenamed = changed,
        .faceUnassigned = changed,
        .manualFaceUnassigned = changed,
        .faceAssigned = changed,
        .facesAssigned = changed,
        .manualFaceAssigned = changed,
        .manualFacesAssigned = changed,
        .statesChanged = changed});
    m_faceListener = m_people->Faces().AddListener({.facesReplaced = changed,
        .faceBoxChanged = changed,
        .manualFaceAdded = changed,
        .faceRemoved = changed,
        .facesRemoved = changed,
        .descriptorsRemoved = changed,
        .descriptorsChanged = changed});
    m_groupListener = m_people->Groups().AddObserver({.end = changed, .changed = changed});
}

void CPeopleModeDocument::AnnounceChange()
{
    if (!m_isNewsOnItsWay.exchange(true))
        m_port.Post([this] {
            m_isNewsOnItsWay = false;
            Q_EMIT PeopleChanged();
        });
}

void CPeopleModeDocument::SetFolderFilter(std::vector<int64_t> folderIDs)
{
    std::ranges::sort(folderIDs);
    if (folderIDs == m_folders)
        return;
    m_folders = std::move(folderIDs);
    Q_EMIT FolderFilterChanged();
}

PeopleThumbnail CPeopleModeDocument::GetThumbnailType() const
{
    return ReadKind<PeopleThumbnail>(m_options, &Options::peopleModeThumbnailType);
}

UnnamedView CPeopleModeDocument::GetUnnamedViewType() const
{
    return ReadKind<UnnamedView>(m_options, &Options::peopleModeUnnamedViewType);
}

PeopleFolderView CPeopleModeDocument::GetFolderViewType() const
{
    return ReadKind<PeopleFolderView>(m_options, &Options::peopleModeFolderPaneViewType);
}

void CPeopleModeDocument::SetThumbnailType(PeopleThumbnail type)
{
    if (Store(m_options, &Options::peopleModeThumbnailType, type))
        Q_EMIT ThumbnailTypeChanged();
}

void CPeopleModeDocument::SetUnnamedViewType(UnnamedView type)
{
    if (Store(m_options, &Options::peopleModeUnnamedViewType, type))
        Q_EMIT UnnamedViewTypeChanged();
}

void CPeopleModeDocument::SetFolderViewType(PeopleFolderView type)
{
    if (Store(m_options, &Options::peopleModeFolderPaneViewType, type))
        Q_EMIT FolderViewTypeChanged();
}
