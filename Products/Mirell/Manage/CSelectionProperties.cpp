#include "Products/Mirell/Manage/CSelectionProperties.h"

namespace {
constexpr int s_mostAsked = 1000;
}

CSelectionProperties::CSelectionProperties(const CDirRefTable& entries)
{
    if (entries.IsEmpty())
        return;
    const auto any = [&](auto holds) { return std::any_of(entries.begin(), entries.end(), holds); };
    hasFiles = any([](const auto& entry) { return !entry->IsFolder(); });
    hasPictures = any([](const auto& entry) { return IsStillPicture(*entry); });

    // Of very many a sample stands for all: the window must not wait, and the work itself asks each one.
    can = {true, true, true, true, true};
    for (int i = 0; i < entries.GetCount(); i += entries.GetCount() / s_mostAsked + 1) {
        const EntryCapabilities one = entries[i]->GetCapabilities();
        for (const auto what :
            {&EntryCapabilities::canDelete, &EntryCapabilities::canMove, &EntryCapabilities::canCopy})
            can.*what &= one.*what;
    }
}

bool IsStillPicture(const IDirEntry& entry)
{
    return entry.IsImage() && !entry.IsMedia() && !entry.IsDocumentFormat();
}
