// Encoded pictures: thumbnails of assets (a table for each size), of faces and of persons.
//
// Each asset, face or person has at most one in a table.
#pragma once

#include "Common/Catalog/Records/ThumbnailRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

#include <algorithm>
#include <set>

class CDBThumbDefnTable : public CDBRecordTable<CDBThumbDefnRec, &CDBThumbDefnRec::THM_DEF_ID> {
public:
    explicit CDBThumbDefnTable(CDBConnectionCore& core);
    CatalogResult AddDefaultRecords() override;
};

// What the three have in common. The owner is the asset, face or person.
template<class Rec, auto ID, auto Owner>
class CDBImageTable : public CDBRecordTable<Rec, ID> {
    using Base = CDBRecordTable<Rec, ID>;

public:
    CatalogResult AddRecord(Rec& image) // AlreadyExists when the owner has one
    {
        const typename Base::Unlocker unlocker(*this);
        CATALOG_TRY(this->LockAppend());
        if (HasImage(image.*Owner))
            return CatalogResult::AlreadyExists;
        return this->AppendRecord(image);
    }
    CatalogResult AddRecordUnchecked(Rec& image) { return Base::AddRecord(image); }

    // By its id, else the owner's; without a look at the stamp.
    CatalogResult UpdateRecord(Rec& image)
    {
        CATALOG_TRY(image.*ID ? this->SeekID(image.*ID) : this->SeekIn(m_ownerTag, image.*Owner));
        image.TS = this->Stamp();
        image.*ID = this->CurrentID();
        return Base::EditRecord(image);
    }

    // Adds them, or replaces those that their owners have. Changes the order.
    CatalogResult SetImages(std::vector<Rec>& images)
    {
        std::span<Rec> present;
        {
            const typename Base::Unlocker unlocker(*this);
            CATALOG_TRY(this->LockAppend());
            std::set<int64_t> owners;
            present = std::ranges::stable_partition(images,
                [&](const Rec& image) { return !HasImage(image.*Owner) && owners.insert(image.*Owner).second; });
            CATALOG_TRY(this->AppendRecords(std::span(images).first(images.size() - present.size())));
        }
        for (Rec& image : present)
            CATALOG_TRY(UpdateRecord(image));
        return CatalogResult::Success;
    }

    CatalogResult GetImage(int64_t ownerID, Rec& image)
    {
        CATALOG_TRY(this->SeekIn(m_ownerTag, ownerID));
        this->ReadRecord(image);
        return CatalogResult::Success;
    }
    [[nodiscard]] bool HasImage(int64_t ownerID) { return this->HasKey(m_ownerTag, ownerID); }
    CatalogResult DeleteImages(int64_t ownerID) { return this->DeleteRows(m_ownerTag, ownerID); }

protected:
    CDBImageTable(CDBConnectionCore& core, std::string name, const char* ownerField, const char* ownerTag,
        std::vector<xbase::Tag4info::Item> tags, std::vector<xbase::Field4info::Item> moreFields = {},
        std::vector<RecordColumn<Rec>> moreColumns = {})
        : Base(core, MakeSchema(std::move(name), ownerField, std::move(tags), std::move(moreFields)),
            MakeColumns(ownerField, std::move(moreColumns)))
        , m_ownerField(ownerField)
        , m_ownerTag(ownerTag)
    {
    }

    [[nodiscard]] virtual CDBTableBase& Owners() const = 0;

private:
    [[nodiscard]] std::vector<CDBTableBase::Reference> GetReferences() const override
    {
        return {{m_ownerField, &Owners()}};
    }
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override
    {
        return this->MatchKey(m_ownerTag, this->Translated(source, m_ownerField), id);
    }
    CatalogResult MergeUpdateRecord(CDBTableBase& source, int64_t id) override
    {
        return this->OverwriteMerged(source, id);
    }

    static TableSchema MakeSchema(std::string name, const char* ownerField, std::vector<xbase::Tag4info::Item> tags,
        std::vector<xbase::Field4info::Item> moreFields)
    {
        TableSchema schema{.name = std::move(name),
            .idField = "THUMB_ID",
            .fields = {{ownerField, 'B'}, {"THUMBNAIL", 'X'}, {"CRC", 'I'}, {"SIZE", 'I'}, {"WIDTH", 'I'},
                {"HEIGHT", 'I'}, {"QUALITY", 'I'}, {"CLR_TRFM", 'I'}},
            .tags = std::move(tags)};
        schema.fields.insert(schema.fields.end(), moreFields.begin(), moreFields.end());
        return schema;
    }
    static std::vector<RecordColumn<Rec>> MakeColumns(const char* ownerField, std::vector<RecordColumn<Rec>> more)
    {
        more.insert(more.end(),
            {Column<Rec, Owner>(ownerField, ColumnUse::OnlyAdded), Column<Rec, &Rec::THUMBNAIL>("THUMBNAIL"),
                Column<Rec, &Rec::CRC>("CRC"), Column<Rec, &Rec::WIDTH>("WIDTH"), Column<Rec, &Rec::HEIGHT>("HEIGHT"),
                Column<Rec, &Rec::QUALITY>("QUALITY"), Column<Rec, &Rec::CLR_TRFM>("CLR_TRFM"),
                // Says how much of the memo counts
                {"SIZE", [](xbase::Field4& field, Rec& image) { image.THUMBNAIL.truncate(field.asInt()); },
                    [](xbase::Field4& field, const Rec& image) { field.assignLong(image.THUMBNAIL.size()); }, true}});
        return more;
    }

    const char* m_ownerField;
    const char* m_ownerTag;
};

class CDBThumbTable : public CDBImageTable<CDBThumbnailRec, &CDBThumbnailRec::THUMB_ID, &CDBThumbnailRec::ASSET_ID> {
public:
    CDBThumbTable(CDBConnectionCore& core, int64_t definitionID);
    [[nodiscard]] Loss WhenLost() const override { return Loss::IsMadeAnew; }

    CatalogResult GetImage(int64_t assetID, CDBThumbnailRec& thumbnail);
    CatalogResult GetSize(int64_t assetID, double& bytes); // adds to it

    struct Fit {
        bool found = false;
        bool current = false; // large enough for the box, or as large as the picture
        bool embedded = false;
    };
    CatalogResult IsThumbnailCurrent(
        int64_t assetID, int32_t boxWidth, int32_t boxHeight, int32_t imageWidth, int32_t imageHeight, Fit& fit);
    // Also made with this colour transform
    CatalogResult IsThumbnailCurrentForTransform(int64_t assetID, int32_t boxWidth, int32_t boxHeight,
        int32_t imageWidth, int32_t imageHeight, int32_t colourTransform, Fit& fit);

    // Keeps only the thumbnails of present assets, those of one folder side by side. A step for each, and one more.
    // Needs the catalog to itself; whatever happens, the table is the old or the new one.
    CatalogResult CompactThumbTable(CDBProgress* progress = nullptr);

private:
    [[nodiscard]] CDBTableBase& Owners() const override;
    CatalogResult CopyInFolderOrder(CDBThumbTable& compact, CDBProgress* progress);

    const int64_t m_definitionID;
};

class CDBFaceThumbTable
    : public CDBImageTable<CDBFaceThumbnailRec, &CDBFaceThumbnailRec::THUMB_ID, &CDBFaceThumbnailRec::FACE_ID> {
public:
    explicit CDBFaceThumbTable(CDBConnectionCore& core);
    [[nodiscard]] Loss WhenLost() const override { return Loss::MissingIsMadeAnew; } // backups may leave it out
    CatalogResult AddRecord(CDBFaceThumbnailRec& thumbnail);                         // NoSuchOwner without the face

private:
    [[nodiscard]] CDBTableBase& Owners() const override;
};

class CDBPersonThumbTable
    : public CDBImageTable<CDBPersonThumbnailRec, &CDBPersonThumbnailRec::THUMB_ID, &CDBPersonThumbnailRec::PERSON_ID> {
public:
    explicit CDBPersonThumbTable(CDBConnectionCore& core);
    CatalogResult AddRecord(CDBPersonThumbnailRec& thumbnail); // NoSuchOwner without the person

private:
    [[nodiscard]] CDBTableBase& Owners() const override;
};
