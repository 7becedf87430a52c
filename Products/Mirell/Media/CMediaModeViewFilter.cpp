#include "Products/Mirell/Media/CMediaModeViewFilter.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Model/CGroupTable.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Media/MediaTips.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using orv::CMediaModeOptions;
using RatingFilter = CMediaModeOptions::RatingFilter;

struct CMediaModeViewFilter::Request {
    std::optional<CatalogQuery> query; // nothing: `found` is arranged anew
    CDirRefTable found = {};
    ViewDataRequest view = {};
    int64_t folderID = AllFolders;
    bool withMissing = false;
    DirEntryRefCountPtr chosen = {};
};

namespace {

constexpr auto s_restAfterChange = 2s;
constexpr int s_bestRating = 5;

int64_t GetFolderID(const IDirEntry& entry)
{
    const CDBAssetRec* const record = entry.LockRecord();
    const int64_t id = record ? record->FOLDER_ID : 0;
    entry.UnlockRecord();
    return id;
}

bool IsStillKnown(const IDirEntry& entry)
{
    return entry.GetAssetID(LoadMode::CatalogAgain) != 0 && !entry.IsOrphan(LoadMode::CatalogAgain);
}

float GetShape(const IDirEntry& entry)
{
    const int width = entry.GetWidth().value_or(0), height = entry.GetHeight().value_or(0);
    return width > 0 && height > 0 ? static_cast<float>(width) / static_cast<float>(height) : 0;
}

} // namespace

CMediaModeViewFilter::CMediaModeViewFilter(CDataManager& data, orv::COptions& options)
    : m_data(data)
    , m_options(options)
{
    m_pause.setSingleShot(true);
    m_pause.setInterval(s_restAfterChange);
    connect(&m_pause, &QTimer::timeout, this, [this] {
        const QSignalBlocker quietly(this); // nobody waits for it
        Browse();
    });
    m_soon.setSingleShot(true);
    m_soon.setInterval(100ms);
    connect(&m_soon, &QTimer::timeout, this, &CMediaModeViewFilter::Arrange);
}

CMediaModeViewFilter::~CMediaModeViewFilter()
{
    m_port.Close();
}

void CMediaModeViewFilter::ShowFolder(int64_t folderID)
{
    m_folderID = folderID;
    Arrange();
}

void CMediaModeViewFilter::Browse()
{
    m_isOutdated = false;
    m_pause.stop();
    m_found.reset();
    Arrange();
}

void CMediaModeViewFilter::ArrangeSoon()
{
    if (!m_soon.isActive())
        m_soon.start();
}

void CMediaModeViewFilter::Arrange()
{
    m_soon.stop();
    const auto options = m_options.Get<CMediaModeOptions>();
    Run({.query = m_found ? std::nullopt : std::optional(MakeQuery()),
        .found = m_found.value_or(CDirRefTable()),
        .view = MakeViewData(),
        .folderID = m_folderID,
        .withMissing = options->showOrphan});
}

CatalogQuery CMediaModeViewFilter::MakeQuery() const
{
    const auto options = m_options.Get<CMediaModeOptions>().Lock();
    CatalogQuery query{.special = SpecialMedia};
    if (options->taggedFilter)
        query.special |= SpecialTagged;
    if (const int wanted = options->ratingFilterValue; wanted > 0)
        for (int rating = 0; rating <= s_bestRating; ++rating)
            if (options->ratingFilter == RatingFilter::AtLeast      ? rating >= wanted
                    : options->ratingFilter == RatingFilter::AtMost ? rating <= wanted
                                                                    : rating == wanted)
                query.ratings.push_back(rating);
    if (options->labelFilterValue > 0)
        query.labels.append(CColorLabelMapper::GetLabelName(options->labelFilterValue));
    return query;
}

ViewDataRequest CMediaModeViewFilter::MakeViewData() const
{
    const auto options = m_options.Get<CMediaModeOptions>().Lock();
    ViewDataRequest view;
    view.sort.field = options->sortFieldTag;
    view.sort.descending = options->sortReverse;
    view.groupProperty = options->groupingFieldTag;
    view.groupLevel = options->groupByID > 0 ? static_cast<DateGrouping>(options->groupByID.Get()) : DateGrouping::None;
    view.groupReverse = options->groupReverse;
    if (const TipChoice tips = GetMediaTipChoice(*options); options->showInfoTips || options->showPopupsWithShift)
        view.properties.insert(tips.fields.begin(), tips.fields.end());
    return view;
}

void CMediaModeViewFilter::Run(Request request)
{
    request.chosen = getChosen ? getChosen() : DirEntryRefCountPtr();
    m_isBusy = true;
    Q_EMIT Started();
    m_runner.Run(
        [this, port = m_port, &data = m_data, request = std::move(request)](const std::stop_token& stop) mutable {
            const CReadWhileWanted reading(stop);
            const auto began = Clock::now();
            const auto answer = [&](const std::shared_ptr<const MediaListing>& listing) {
                const auto took = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - began);
                port.Post([this, stop, found = request.found, listing, took] {
                    if (!stop.stop_requested())
                        Take(found, listing, took);
                });
            };
            if (request.query && RunCatalogQuery(data, *request.query, request.view, [&](const CDirRefTable& some) {
                    request.found.AppendTable(some);
                    return !stop.stop_requested();
                }) != CatalogResult::Done)
                return answer(nullptr);

            if (OrderNeedsFileFacts(request.view))
                LoadFileFacts(request.found, stop);
            if (const CMetadataHandler* const fields = data.GetMetadataHandler())
                LoadRecordsInParts(data, request.found, MakeLoadRequest(*fields, request.view), stop);
            LoadValuesBesideRecords(request.found, {request.view.sort.field, request.view.groupProperty}, stop);

            const auto listing = std::make_shared<MediaListing>();
            listing->groups = std::make_shared<CGroupTable>(
                request.view.groupProperty, request.view.groupLevel, request.view.groupReverse);
            if (request.folderID != NoFolder)
                listing->groups->AddEntries(request.found.Filter([&](const IDirEntry& entry) {
                    return (request.folderID == AllFolders || GetFolderID(entry) == request.folderID)
                        && (request.withMissing || !entry.IsOrphan());
                }));
            if (!listing->groups->SortEntries(request.view.sort, stop))
                return;
            for (const DirEntryRefCountPtr& entry : listing->groups->GetAllEntries())
                listing->shapes.push_back(GetShape(*entry));
            static_cast<void>(listing->groups->GetViewableEntries()); // kept from now on
            if (request.chosen && IsStillKnown(*request.chosen))
                listing->chosen = request.chosen;
            answer(listing);
        });
}

void CMediaModeViewFilter::Take(
    const CDirRefTable& found, const std::shared_ptr<const MediaListing>& listing, std::chrono::milliseconds took)
{
    m_isBusy = false;
    if (listing) {
        if (!m_found)
            Q_EMIT CatalogAnswered();
        m_found = found;
    }
    m_pause.setInterval(std::max<std::chrono::milliseconds>(s_restAfterChange, 10 * took));
    Q_EMIT Delivered(listing);
    if (m_isOutdated && m_isWatched)
        m_pause.start();
}

void CMediaModeViewFilter::Forget(const CDirRefTable& deleted)
{
    if (!m_found)
        return NoteChange();
    m_found->RemoveEntries(deleted);
    ArrangeSoon();
}

void CMediaModeViewFilter::NoteChange()
{
    m_isOutdated = true;
    if (m_isWatched && !m_isBusy && !m_pause.isActive())
        m_pause.start();
}

void CMediaModeViewFilter::SetWatched(bool watched)
{
    m_isWatched = watched;
    if (!watched)
        m_pause.stop();
    else if (m_isOutdated || !m_found)
        Browse();
}
