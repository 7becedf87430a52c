// ImportSettings: how an import names, files, describes and keeps what it brings. A value, which presets keep.
#pragma once

#include "Common/Presets/CORVPreset.h"
#include "Common/Presets/JsonFields.h"
#include "Products/Mirell/CatalogItems/CatalogBranch.h"
#include "Products/Mirell/Import/Run/DeletionRule.h"
#include "Products/Mirell/MetadataPresets/CMetadataPreset.h"

struct ImportSettings {
    // Folders
    QString destination;
    bool keepsBackup = false;
    QString backup;

    // The date ones take the subfolder's text as a format; a "/" in it makes folders in folders.
    enum class Subfolders { None, OneName, ImportDay, ImportDayNested, PictureDayNested, PictureDay, AsOnSource };
    Subfolders subfolders = Subfolders::None;
    QString subfolder;

    enum class Apart { Nothing, Jpeg, Raw }; // which of them go into a folder of their own
    Apart apart = Apart::Nothing;
    QString apartFolder;

    // Names: one of CAcquireOptions' templates
    bool renames = false;
    QString renameTemplate;

    // What pictures are given: a metadata preset, or what was typed for this import (ImportMetadata)
    QString metadataPreset;
    QString ownMetadata;

    enum class CatalogDate { Taken, OfFile, Fixed }; // Taken: else that of the file
    CatalogDate catalogDate = CatalogDate::Taken;
    QString fixedDate; // ISO, by the clock on the wall

    bool turnsUpright = true;
    bool deletesOriginals = false;
    DeletionRule deletion{}; // when they are deleted at all

    [[nodiscard]] bool HasSubfolderText() const
    {
        return subfolders != Subfolders::None && subfolders != Subfolders::AsOnSource;
    }
    [[nodiscard]] bool HasDateFolders() const { return HasSubfolderText() && subfolders != Subfolders::OneName; }

    [[nodiscard]] QJsonObject ToJson() const;
    orv::PresetResult FromJson(const QJsonObject& own);

    template<class Self, class Visitor>
    static void VisitFields(Self& self, Visitor& visit)
    {
        visit("Destination", self.destination);
        visit("KeepsBackup", self.keepsBackup);
        visit("Backup", self.backup);
        visit("Subfolders", self.subfolders,
            std::array{
                "None", "OneName", "ImportDay", "ImportDayNested", "PictureDayNested", "PictureDay", "AsOnSource"});
        visit("Subfolder", self.subfolder);
        visit("Apart", self.apart, std::array{"Nothing", "Jpeg", "Raw"});
        visit("ApartFolder", self.apartFolder);
        visit("Renames", self.renames);
        visit("RenameTemplate", self.renameTemplate);
        visit("MetadataPreset", self.metadataPreset);
        visit("OwnMetadata", self.ownMetadata);
        visit("CatalogDate", self.catalogDate, std::array{"Taken", "OfFile", "Fixed"});
        visit("FixedDate", self.fixedDate);
        visit("TurnsUpright", self.turnsUpright);
        visit("DeletesOriginals", self.deletesOriginals);
    }
};

// What every imported picture is given.
struct ImportMetadata {
    struct Category {
        int64_t id = 0;    // 0: it comes from another catalog, or from this one before it was moved
        QString path = {}; // its name there. Earlier versions kept none

        bool operator==(const Category&) const = default;
    };
    CMetadataPreset fields;
    std::vector<Category> categories;
    bool isTagged = false;

    bool operator==(const ImportMetadata&) const = default;

    // Those of another catalog are looked for by their names. Gives the names that aren't here; they are left out.
    QStringList FindCategories(const CatalogBranches& all);

    [[nodiscard]] QString ToText(const QString& catalog = {}) const; // empty when it gives nothing
    [[nodiscard]] static ImportMetadata FromText(const QString& text, const QString& catalog);
    [[nodiscard]] static ImportMetadata Of(const ImportSettings& settings, const QString& catalog);
};

// The parts of a folder's path below another: no name leads out of it, or is one that a disk refuses.
[[nodiscard]] QString MakeSafeSubfolder(const QString& text);
[[nodiscard]] QString FormatDateFolder(const QDate& date, const QString& format);
