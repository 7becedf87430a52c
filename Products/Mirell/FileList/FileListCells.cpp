// What the cells of a list of files show of their entries, and what their tips tell.
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/PImage/ToQImage.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListControllerBase.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/FileList/InfoLines.h"
#include "Products/Mirell/FileList/ThumbnailMarks.h"
#include "Products/Mirell/Shell/IBrowser.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int s_tipPicture = 320;
constexpr int s_groupTipPicture = 100;
constexpr int s_mostRowsOfALine = 10;
constexpr int s_longestTipLine = 120;

// As people call it; a format with two extensions has one name.
QString GetFormatBadge(const IDirEntry& entry)
{
    const QString name = entry.GetName();
    const auto dot = name.lastIndexOf(u'.');
    const QString extension = dot > 0 && name.size() - dot <= 5 ? name.mid(dot + 1).toUpper() : QString();
    return extension == u"JPEG" || extension == u"JPE" ? u"JPG"_s : extension == u"TIF" ? u"TIFF"_s : extension;
}

// A calm relative of the colour that pictures stand out from, in each theme.
QColor MakeGround(const QColor& colour)
{
    const QColor blend = ThemeColor("FileListController/Thumbnail/ImageFormatBlend");
    if (colour.hsvSaturation() == 0)
        return blend;
    const QColor strong = QColor::fromHsvF(colour.hueF(), std::min(1.F, 1.2F - blend.valueF()), blend.valueF());
    return {(strong.red() + blend.red()) / 2, (strong.green() + blend.green()) / 2, (strong.blue() + blend.blue()) / 2};
}

QImage ApplyGamma(const QImage& picture, double gamma)
{
    std::array<int, 256> tones{};
    for (size_t tone = 0; tone < tones.size(); ++tone)
        tones[tone] = qRound(255 * std::pow(static_cast<double>(tone) / 255, 1 / gamma));
    const auto changed = [&](int tone) { return tones[static_cast<size_t>(tone)]; };
    QImage result = picture.convertToFormat(QImage::Format_ARGB32);
    for (QRgb& pixel :
        std::span(reinterpret_cast<QRgb*>(result.bits()), static_cast<size_t>(result.width() * result.height())))
        pixel = qRgba(changed(qRed(pixel)), changed(qGreen(pixel)), changed(qBlue(pixel)), qAlpha(pixel));
    return result;
}

} // namespace

bool CFileListControllerBase::ShowLabels() const
{
    return ThumbnailOptions()->showLabels;
}

QColor CFileListControllerBase::GetGround(const IDirEntry& entry) const
{
    enum Highlight { None, AllPictures, EachFormat };
    const int highlight = FileListOptions()->highlightStyle;
    if (highlight != None && entry.IsImage()) {
        if (highlight == AllPictures)
            return MakeGround(ThemeColor("FileListController/Thumbnail/ImageHighlight"));
        const auto& formats = orv::PlugInManager::GetInstance();
        if (const int colour = formats.GetFormatColour(formats.GetFormatIdForPath(entry.GetName())); colour >= 0)
            return MakeGround(QColor::fromRgb(static_cast<QRgb>(colour)));
    }
    return HasThumbnails() && ThumbnailOptions()->showThumbBackground
        ? ThemeColor("FileListController/Thumbnail/Background")
        : QColor();
}

int CFileListControllerBase::GetInfoRowCount() const
{
    int rows = 0;
    for (const orv::CTilesInfo& line : GetInfoLines())
        rows += line.lineCount;
    return rows;
}

std::vector<orv::CTilesInfo> CFileListControllerBase::GetInfoLines() const
{
    const auto options = FileListOptions().Lock();
    const auto view = GetStyle() == FileListStyle::Tiles ? orv::ItemView::Tiles : orv::ItemView::Thumbs;
    std::vector<orv::CTilesInfo> lines;
    for (const orv::CTilesInfo& item : GetInfoItems(*options, view))
        if (item.tag != MDSF_FILE_NAME) // it stands there anyway
            lines.push_back({item.tag, item.group, std::clamp(item.lineCount, 1, s_mostRowsOfALine)});
    return lines;
}

// Keywords, categories and collections aren't part of a record: after a change they are asked for when they are seen.
void CFileListControllerBase::LoadVisibleTexts()
{
    std::set<int> fields;
    if (GetStyle() == FileListStyle::Details || GetStyle() == FileListStyle::ThumbnailDetails)
        for (const FileListColumn& column : GetColumns())
            fields.insert(column.field);
    else
        for (const orv::CTilesInfo& line : GetInfoLines())
            fields.insert(line.tag);
    std::erase_if(fields, [](int field) {
        return field != MDSF_DB_KEYWORDS && field != MDSF_DB_CATEGORIES && field != MDSF_DB_COLLECTIONS;
    });
    if (fields.empty())
        return;
    m_textThreads.QuitAll(false);
    m_textThreads.Start(u"Texts of cells"_s, [this, port = m_port, fields, entries = m_visible->entries](auto& quit) {
        LoadValuesBesideRecords(entries, fields, quit.GetStopToken());
        port.Post([this] { m_list->viewport()->update(); });
    });
}

ThumbnailLook CFileListControllerBase::GetThumbnailLook() const
{
    const auto options = ThumbnailOptions().Lock();
    return {.spacing = options->thumbSpacingY,
        .hasShadow = options->showDropShadow,
        .scalesSmoothly = options->thumbHighQualityScaling,
        .hasStyledFolders = options->showThumbStyle != 0,
        .showsRatings = options->showRatingsOverlay || options->showLabelOverlay,
        .highlighted = GetHighlightedMarks(*options)};
}

QImage CFileListControllerBase::GetThumbnail(ListLayout::Position item) const
{
    const DirEntryRefCountPtr entry = GetEntry(item);
    const bool isPlainFolder = entry && entry->IsFolder() && !ThumbnailOptions()->showThumbOnFolder;
    QImage picture = isPlainFolder ? QImage() : FindThumbnail(entry);
    if (picture.isNull())
        return picture;
    const auto display = m_browser.GetOptions()->Get<orv::CDisplayOptions>().Lock();
    const double gamma = display->useGamma ? static_cast<double>(display->gammaVal) : 1;
    if (gamma > 0 && std::abs(gamma - 1) > 0.001)
        picture = ApplyGamma(picture, gamma);
    return display->dither16Thumbnails ? orv::DitherFor(*m_list->screen(), picture) : picture;
}

QImage CFileListControllerBase::FindThumbnail(const DirEntryRefCountPtr& entry) const
{
    const auto thumbnail = entry ? m_thumbnails.Lookup(entry, GetThumbnailBox()) : std::nullopt;
    return thumbnail ? thumbnail->image : QImage();
}

bool CFileListControllerBase::IsExcluded(const IDirEntry& entry) const
{
    if (m_excluded.empty())
        return false;
    const DirEntryRefCountPtr parent = entry.IsFolder() ? DirEntryRefCountPtr() : entry.GetParent();
    return m_excluded.contains((parent ? *parent : entry).GetUniqueID());
}

ThumbnailFacts CFileListControllerBase::GetThumbnailFacts(ListLayout::Position item) const
{
    using enum OverlayKind;
    const auto entry = GetEntry(item);
    if (!entry)
        return {};
    ThumbnailFacts facts;
    facts.name = entry->GetDisplayName();
    facts.icon = entry->GetIconName();
    facts.isFolder = entry->IsFolder();
    facts.ground = GetGround(*entry);
    facts.imageSize = {entry->GetWidth().value_or(0), entry->GetHeight().value_or(0)};
    if (entry->IsImage() || entry->IsMedia()) {
        const auto thumbnail = m_thumbnails.Lookup(entry, GetThumbnailBox());
        facts.isAwaited = !thumbnail;
        facts.isUnreadable = thumbnail && thumbnail->image.isNull() && entry->IsImage() && !IsAway(*entry)
            && orv::PlugInManager::GetInstance().HasDecoderForPath(entry->GetName()); // else it is another program's
    }
    for (const orv::CTilesInfo& line : GetInfoLines())
        facts.lines.push_back({GetItemFieldText(*entry, line.tag).simplified(), line.lineCount});

    const auto options = ThumbnailOptions().Lock();
    const auto mark = [&](bool shown, OverlayKind which, bool holds) {
        if (shown && holds)
            facts.marks.Add(which);
    };
    const bool isExcluded = IsExcluded(*entry);
    mark(options->showShortcutOverlay, Shortcut, entry->IsLink());
    mark(options->showOfflineOverlay, Offline, IsAway(*entry) || entry->IsOrphan());
    mark(options->showExcludedOverlay, Excluded, isExcluded);
    if (facts.isFolder)
        return facts;

    if (options->showRatingsOverlay)
        facts.rating = entry->GetRating();
    if (options->showLabelOverlay)
        facts.label = CColorLabelMapper::GetLabelColor(entry->GetLabel());
    mark(options->showTaggedOverlay, Tagged, entry->IsTagged());
    mark(options->showDevelopedOverlay, Developed, entry->IsDeveloped());
    mark(options->showEditedOverlay, Edited, entry->IsImageEdited());
    mark(options->showCategoryOverlay, Categories, entry->IsCategorized());
    mark(options->showCollectionOverlay, Collections, entry->IsInCollection());
    mark(options->showGeotaggedOverlay, Geotagged, entry->HasGpsPosition());
    mark(options->showMetadataOverlay, Metadata, entry->IsMetadataPending());
    mark(options->showSnapshots, Snapshots, entry->HasSnapshots());
    mark(options->showAudioOverlay, Audio, entry->HasAudio());

    // A film must not be taken for a picture. Of the others the name tells enough until one asks.
    facts.format = GetFormatBadge(*entry);
    mark(options->showIconOverlay, FileType, entry->IsMedia() || GetHighlightedMarks(*options).Has(FileType));
    const auto hint = [&](bool shown, OverlayKind which) {
        if (shown)
            facts.hints.Add(which);
    };
    const bool takesValues = options->showUnsetOverlay && !isExcluded;
    hint(options->showIconOverlay, FileType);

    // Every upright picture of a camera has this one: it shows when it is asked for.
    const bool isTurned = options->showAutoRotateOverlay && entry->IsThumbnailRotated() && !entry->IsRaw();
    mark(isTurned, AutoRotate, GetHighlightedMarks(*options).Has(AutoRotate));
    hint(isTurned, AutoRotate);
    hint(takesValues && options->showRatingsOverlay, Rating);
    hint(takesValues && options->showLabelOverlay, Label);
    hint(takesValues && options->showTaggedOverlay, Tagged);
    return facts;
}

QString CFileListControllerBase::GetItemFieldText(const IDirEntry& entry, int field)
{
    if (field == MDSF_FILE_NAME)
        return entry.GetDisplayName();
    if (field == MDSF_DB_RATING)
        return QString(entry.GetRating(), QChar(0x2605));
    MetadataValue value;
    QString text;
    if (entry.GetMetadata(field, value, LoadMode::Loaded))
        value.FormatForDisplay(text);
    return text;
}

// Tips

TipChoice CFileListControllerBase::GetTipChoice() const
{
    const auto options = FileListOptions().Lock();
    return ReadTipChoice(*options, GetInfoItems(*options, orv::ItemView::InfoTips));
}

InfoTip CFileListControllerBase::GetInfoTip(int row) const
{
    const TipChoice choice = GetTipChoice();
    if (!choice.isShown)
        return {};
    const ListLayout::Position place = m_list->Layout().Locate(row);
    InfoTip tip;
    if (place.IsItem())
        tip = MakeItemTip(GetEntry(place), choice);
    else if (place.IsHeader() && !m_list->Layout().IsExpanded(place.group))
        tip = MakeGroupTip(place.group);
    tip.hidesItself = choice.hidesItself;
    return tip;
}

InfoTip CFileListControllerBase::MakeGroupTip(int group) const
{
    const int count = m_groups->GetGroupEntryCount(group);
    InfoTip tip;
    tip.title = m_groups->GetGroupName(group);
    tip.count = orv::Str(count == 1 ? orv::TextId(190, "(%1 item)") : orv::TextId(189, "(%1 items)"))
                    .arg(QLocale().toString(count));
    tip.pictureBox = {s_groupTipPicture, s_groupTipPicture};
    for (const DirEntryRefCountPtr& entry : m_groups->GetPreviewEntries(group))
        tip.pictures.push_back({entry, FindThumbnail(entry)});
    return tip;
}

InfoTip CFileListControllerBase::MakeItemTip(const DirEntryRefCountPtr& entry, const TipChoice& choice) const
{
    InfoTip tip;
    tip.pictures.push_back({entry});

    // Where thumbnails are large, a picture in the tip would tell nothing new.
    const bool isSmall = !HasThumbnails() || GetThumbnailSize().width() < s_tipPicture * 3 / 4;
    if (choice.hasPicture && isSmall && (entry->IsImage() || entry->IsMedia())) {
        const int original = std::max(entry->GetWidth().value_or(0), entry->GetHeight().value_or(0));
        const int side = original > 0 ? std::min(original, s_tipPicture) : s_tipPicture;
        tip.pictureBox = {side, side};
        tip.pictures.front().image = FindThumbnail(entry);
    }
    if (!choice.hasTexts)
        return tip;

    tip.lines.append(entry->GetDisplayName());
    for (const int field : choice.fields) {
        QString text = IsCatalogField(field) && IsExcluded(*entry) ? orv::Str(860, "Not available")
                                                                   : GetItemFieldText(*entry, field);
        if (text.isEmpty() || field == MDSF_FILE_NAME)
            continue;
        if (text.size() > s_longestTipLine)
            text = text.left(s_longestTipLine) + u'…';
        tip.lines.append(u"%1: %2"_s.arg(CMetadataFieldDefn::GetBuiltIn(field).GetDisplayName(),
            text.simplified() + (field == MDSF_FILE_SIZE ? orv::Str(1583, "bytes") : QString())));
    }
    return tip;
}
