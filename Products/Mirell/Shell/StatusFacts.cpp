#include "Products/Mirell/Shell/StatusFacts.h"

#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr qsizetype LongestName = 60;

QStringList DescribeEntry(const DirEntryRefCountPtr& entry, StatusDate date)
{
    QString name = entry->GetDisplayName();
    if (entry->IsLink())
        if (const DirEntryRefCountPtr target = entry->GetLinkTarget())
            name += u" → "_s + target->GetDisplayPath();
    if (name.size() > LongestName)
        name = name.left(LongestName - 1) + u'…';

    QStringList facts{name};
    if (entry->IsVolumeRoot())
        return facts;
    const auto size = entry->GetFileSize(LoadMode::CatalogOrFile);
    facts << (size ? orv::FormatByteSize(uint64_t(*size)) + u", "_s : QString()) + DescribeDate(*entry, date);
    if (entry->IsImage())
        facts << entry->GetImageInfoText(LoadMode::CatalogOrFile);
    facts << entry->GetTypeName();
    return facts;
}

} // namespace

QString DescribeDate(const IDirEntry& entry, StatusDate date)
{
    using enum StatusDate;
    if (date == Taken && entry.GetExifDate(LoadMode::CatalogOrFile) == orv::FileTime::None)
        date = Modified;
    struct {
        int label;
        orv::FileTime time;
    } shown{TextId(18059, "Date modified"), orv::FileTime::None};
    switch (date) {
    case Modified:
        shown = {TextId(18059, "Date modified"), entry.GetModifiedTime(LoadMode::CatalogOrFile)};
        break;
    case Created:
        shown = {TextId(18060, "Date created"), entry.GetCreatedTime(LoadMode::CatalogOrFile)};
        break;
    case Accessed:
        shown = {TextId(18061, "Date accessed"), entry.GetAccessedTime(LoadMode::CatalogOrFile)};
        break;
    case Catalog:
        shown = {TextId(18074, "Catalog date"), entry.GetCatalogDate(LoadMode::CatalogOrFile)};
        break;
    case Taken:
        shown = {861, entry.GetExifDate(LoadMode::CatalogOrFile)};
        break;
    }
    const QDateTime moment = orv::ToQDateTime(shown.time);
    const bool isOfCamera = date == Taken || date == Catalog; // its clock knows no time zone
    const QString time
        = moment.isValid() ? orv::FormatDateTime(isOfCamera ? moment.toUTC() : moment) : Str(860, "Not available");
    return Str(shown.label) + u": "_s + time;
}

QString DescribeTotalSize(const CDirRefTable& entries, const std::stop_token& quit)
{
    if (!LoadFileFacts(entries, quit))
        return {};
    uint64_t sum = 0;
    for (const auto& entry : entries)
        sum += static_cast<uint64_t>(entry->GetFileSize().value_or(0));
    return sum > 0 ? orv::FormatByteSize(sum) : QString();
}

QStringList DescribeSelection(const CDirRefTable& selection, StatusDate date, const std::stop_token& quit)
{
    if (selection.GetCount() < 2)
        return selection.IsEmpty() ? QStringList() : DescribeEntry(selection[0], date);
    CDirRefTable files;
    for (const auto& entry : selection)
        if (!entry->IsFolder())
            files.Add(entry);
    const int folders = selection.GetCount() - files.GetCount();
    if (files.IsEmpty())
        return {Str(120001, "%1 selected").arg(orv::FormatNumberForLocale(folders))};
    const QString count = orv::FormatNumberForLocale(files.GetCount()), size = DescribeTotalSize(files, quit);
    QStringList facts{
        size.isEmpty() ? Str(120001, "%1 selected").arg(count) : Str(998, "%1 selected (%2)").arg(count, size)};
    if (folders > 0)
        facts << (folders == 1 ? Str(120018, "and 1 folder")
                               : Str(120019, "and %1 folders").arg(orv::FormatNumberForLocale(folders)));
    return facts;
}
