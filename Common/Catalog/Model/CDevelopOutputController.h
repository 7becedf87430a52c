// CDevelopOutputController: writes the pixels of a developed picture.
//
// A picture that can be saved is replaced, and its original kept; what others have made of it since goes to the trash.
// Any other, a camera file above all, is never touched and gets a variant: "[Developed]/IMG_1.CR2.jpg" beside it. Any
// thread but the window's.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"

class CDevelopedMarks;

class CDevelopOutputController {
public:
    explicit CDevelopOutputController(CDataManager& dataManager)
        : m_dataManager(dataManager)
    {
    }

    enum class Metadata { IsDropped, IsKept };
    // Answers the path of the variant; for a picture that can be saved, that of a temporary file, which is the caller's
    // until ReplaceWithDeveloped has taken it. The metadata that is kept has these marks moved.
    orv::Result<QString> SaveDevelopedImage(DirEntryRefCountPtr entry, const orv::CDIBPtr& pixels, Metadata metadata,
        const CDevelopedMarks* marks = nullptr);
    // The same, and the picture keeps the settings (even when the pixels can't be saved) and the snapshots.
    orv::Result<QString> SaveDevelopResult(DirEntryRefCountPtr entry, const orv::CDIBPtr& pixels,
        const QString& settings, Metadata metadata, const QStringList* snapshots = nullptr);
    // `sumBefore`: what GetDevelopedSum said before the settings were saved, which ends it. Pixels with this sum can be
    // made again; any others go to the trash.
    orv::Result<> ReplaceWithDeveloped(
        DirEntryRefCountPtr entry, const QString& temporaryPath, const QString& sumBefore = {});
    // Its pixels show its settings. Any other file may hold what was done in Edit or another program.
    [[nodiscard]] static bool IsAsWritten(const QString& path);

    [[nodiscard]] static QString GetDevelopedPathForPath(const QString& path);
    // Empty, or null, when there is none that shows the picture's present settings.
    [[nodiscard]] static QString FindDevelopedVariant(DirEntryRefCountPtr entry);
    [[nodiscard]] static std::shared_ptr<orv::Image> OpenDevelopedImage(const DirEntryRefCountPtr& entry);
    // What another program has made of it goes to the trash.
    static orv::Result<> DiscardVariant(const QString& path);
    orv::Result<> DeleteDevelopedVariant(DirEntryRefCountPtr entry);

private:
    CDataManager& m_dataManager;
};
