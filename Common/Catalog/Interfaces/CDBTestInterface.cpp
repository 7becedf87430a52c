#include "Common/Catalog/Interfaces/CDBTestInterface.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"

#include <QRandomGenerator>

using enum CatalogResult;

namespace {

constexpr int64_t s_unknownFileType = 2;
constexpr int64_t s_firstDescriptorID = 5000;

QString RandomLetters(int most)
{
    QString letters;
    for (int count = QRandomGenerator::global()->bounded(most) + 1; count > 0; --count)
        letters += QChar(u'a' + QRandomGenerator::global()->bounded(26));
    return letters;
}

// `add(i)` draws a name; while that is taken, it is asked again.
template<class Add>
CatalogResult AddMany(int count, Add&& add)
{
    for (int i = 0; i < count;) {
        if (const CatalogResult added = add(i); added != AlreadyExists) {
            CATALOG_TRY(added);
            ++i;
        }
    }
    return Success;
}

} // namespace

CatalogResult CDBTestInterface::Test_AddDBFolders(int64_t parentID, int count, IDRange& folders)
{
    folders = {};
    CATALOG_TRY(CheckWritable());
    auto& table = Tables().Get<CDBFolderTable>();
    CDBFolderRec parent;
    CATALOG_TRY(table.GetRecord(parentID, parent));
    return AddMany(count, [&](int i) {
        bool added = false;
        int64_t folderID = 0;
        CATALOG_TRY(table.GetChildFolderID(parent.FOLD_RT_ID, parentID, RandomLetters(10) + QString::number(i),
            MissingFolders::AreAdded, added, folderID));
        if (!added)
            return AlreadyExists;
        folders.Add(folderID);
        return Success;
    });
}

CatalogResult CDBTestInterface::Test_AddDBAssets(int count, IDRange folders, IDRange& assets)
{
    assets = {};
    if (folders.last < folders.first)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    CollectionClass<CDBFileTypeRec> types;
    CATALOG_TRY(Tables().Get<CDBFileTypeTable>().GetRecordList("jpeg", types));
    return AddMany(count, [&](int i) {
        CDBAssetRec asset{.FILE_TP_ID = types.IsEmpty() ? s_unknownFileType : types.GetAt(0).FILE_TP_ID,
            .FOLDER_ID = folders.first + QRandomGenerator::global()->bounded(qint64{folders.last - folders.first + 1}),
            .RSVDBOOL1 = TriState::No,
            .NAME = RandomLetters(10) + QString::number(i) + ".jpeg",
            .ChangedFields = AssetField::RSVDBOOL1};
        CATALOG_TRY(Tables().Get<CDBAssetTable>().AddRecord(asset));
        assets.Add(asset.ASSET_ID);
        return Success;
    });
}

CatalogResult CDBTestInterface::Test_AddDBFaces(
    int perAsset, int manualPerAsset, IDRange assets, int64_t firstDescriptorID, CDBIDVector& manualFaceIDs)
{
    CATALOG_TRY(CheckWritable());
    int64_t descriptorID = firstDescriptorID;
    for (int64_t assetID = assets.first; assetID <= assets.last; ++assetID) {
        for (int i = 0; i < perAsset + manualPerAsset; ++i) {
            const bool manual = i >= perAsset;
            CDBFaceRec face{.ASSET_ID = assetID, .DESC_ID = manual ? -1 : descriptorID++, .ISMANUAL = manual};
            CATALOG_TRY(Tables().Get<CDBFaceTable>().AddRecord(face));
            if (manual)
                manualFaceIDs.Add(face.FACE_ID.value);
        }
    }
    return Success;
}

CatalogResult CDBTestInterface::Test_AddDBPersonAndThumbRecord(int count, IDRange& persons)
{
    persons = {};
    CATALOG_TRY(CheckWritable());
    auto& pictures = Tables().Get<CDBPersonThumbTable>();
    CDBIDVector pictureIDs;
    CATALOG_TRY(pictures.GetIDs(pictureIDs));
    CDBPersonThumbnailRec picture;
    CATALOG_TRY(pictures.GetRecord(pictureIDs.GetAt(0), picture));
    return AddMany(count, [&](int i) {
        CDBPersonRec person{.NAME = RandomLetters(20) + u' ' + QString::number(i)};
        CATALOG_TRY(Tables().Get<CDBPersonTable>().AddRecord(person));
        persons.Add(person.PERSON_ID.value);
        picture.PERSON_ID = person.PERSON_ID.value;
        return pictures.AddRecord(picture);
    });
}

CatalogResult CDBTestInterface::Test_AssignFaces(IDRange persons, IDRange descriptors, const CDBIDVector& manualFaceIDs)
{
    CATALOG_TRY(CheckWritable());
    int64_t personID = persons.last;
    const auto next = [&] {
        personID = personID < persons.last ? personID + 1 : persons.first;
        return DB_PersonTable_PersonID{personID};
    };
    for (int64_t descriptorID = descriptors.first; descriptorID <= descriptors.last; ++descriptorID) {
        CDBRecognizedPersonRec link{.DESC_ID_R = descriptorID, .PERSON_ID = next(), .ISAUTO = FaceAssignment::ByUser};
        if (const CatalogResult added = Tables().Get<CDBRecognizedPersonTable>().AddRecord(link); added != InUse)
            CATALOG_TRY(added); // else it has its person from an earlier run
    }
    for (const int64_t faceID : manualFaceIDs) {
        CDBManualFacePersonRec link{.FACE_ID = {faceID}, .PERSON_ID = next()};
        CATALOG_TRY(Tables().Get<CDBManualFacePersonTable>().AddRecord(link));
    }
    return Success;
}

CatalogResult CDBTestInterface::Test_AddDBRecords(int64_t parentID, const Counts& counts)
{
    IDRange folders, assets, persons;
    CDBIDVector manualFaceIDs;
    if (counts.folders > 0 && parentID > 1)
        CATALOG_TRY(Test_AddDBFolders(parentID, counts.folders, folders));
    if (counts.assets > 0 && folders.first != 0)
        CATALOG_TRY(Test_AddDBAssets(counts.assets, folders, assets));
    if (assets.first != 0)
        CATALOG_TRY(Test_AddDBFaces(
            counts.facesPerAsset, counts.manualFacesPerAsset, assets, s_firstDescriptorID, manualFaceIDs));
    if (counts.persons > 0)
        CATALOG_TRY(Test_AddDBPersonAndThumbRecord(counts.persons, persons));
    if (persons.first == 0 || assets.first == 0)
        return Success;
    const int64_t detected = (assets.last - assets.first + 1) * counts.facesPerAsset;
    return Test_AssignFaces(persons, {s_firstDescriptorID, s_firstDescriptorID + detected - 1}, manualFaceIDs);
}
