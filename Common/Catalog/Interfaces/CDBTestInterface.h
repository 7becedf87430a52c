// CDBTestInterface: fills a catalog with made-up folders, pictures, faces and persons, to try the program with many.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CDBIDVector.h"

class CDBTestInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    struct IDRange { // both belong to it; 0: nothing was made
        int64_t first = 0;
        int64_t last = 0;

        void Add(int64_t id) { *this = {first ? first : id, id}; }
    };

    CatalogResult Test_AddDBFolders(int64_t parentID, int count, IDRange& folders);
    CatalogResult Test_AddDBAssets(int count, IDRange folders, IDRange& assets);
    // Each detected face names the next descriptor from the first one on.
    CatalogResult Test_AddDBFaces(
        int perAsset, int manualPerAsset, IDRange assets, int64_t firstDescriptorID, CDBIDVector& manualFaceIDs);
    // Each gets a copy of a picture that a person has; NotFound when nobody has one.
    CatalogResult Test_AddDBPersonAndThumbRecord(int count, IDRange& persons);
    CatalogResult Test_AssignFaces(IDRange persons, IDRange descriptors, const CDBIDVector& manualFaceIDs); // in turn

    // All of that, each step in what the one before has made.
    struct Counts {
        int folders = 0;
        int assets = 0;
        int facesPerAsset = 0;
        int manualFacesPerAsset = 0;
        int persons = 0;
    };
    CatalogResult Test_AddDBRecords(int64_t parentID, const Counts& counts);
};
