// COriginalsController: keeps the untouched file before an edited picture takes its place.
//
// The original of "a.jpg" lies in the folder "[Originals]" beside it, under the same name and write-protected. The
// first one stays, however often the picture is edited. Any thread but the window's.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/RImage/ImageSaver.h"

class COriginalsController final : public orv::IOriginalsController {
public:
    explicit COriginalsController(CDataManager& dataManager)
        : m_dataManager(dataManager)
    {
    }

    [[nodiscard]] bool KeepsOriginals() const override;
    orv::Result<> KeepOriginal(const QString& path) override; // nothing when the person doesn't want originals
    void OnReplaced(const QString& path) override;            // marks the picture as edited
    orv::Result<> PutAside(const QString& path) override;     // its rating and keywords go along
    // Whatever the person wants. The first one stays: what others have made of the picture since goes to the trash.
    static orv::Result<> SaveOriginal(const QString& path);

    [[nodiscard]] static QString GetOriginalPath(const QString& path);
    [[nodiscard]] static bool HasOriginal(const QString& path);
    [[nodiscard]] bool AnyHasOriginal(const CDirRefTable& entries) const;
    // Also under another name, which it may have got without the catalog. It has the picture's then.
    static bool FindOriginal(const IDirEntry& entry);
    // False: others have worked on the picture since, or it is another one that got the name.
    [[nodiscard]] static bool IsOriginalCertain(const QString& path);

    // The edited picture goes to the trash. Nothing to restore is no failure.
    orv::Result<> RestoreOriginal(const DirEntryRefCountPtr& entry);
    // Goes on after a failure and answers the first. The callback comes before each one;
    // false stops.
    using Step = std::function<bool(const DirEntryRefCountPtr& entry)>;
    orv::Result<> RestoreOriginals(const CDirRefTable& entries, const Step& step = {});
    // The edits are final.
    orv::Result<> DiscardOriginal(const DirEntryRefCountPtr& entry);

private:
    void EndOriginal(const DirEntryRefCountPtr& entry);

    CDataManager& m_dataManager;
};
