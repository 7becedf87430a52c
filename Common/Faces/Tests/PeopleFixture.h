// A catalog with pictures, whose faces have made-up descriptors.
#pragma once

#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Faces/CCatalogPeople.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/Engine/CDLibFaceRecognition.h"

#include <cmath>

// One person's faces are near each other: the same person number, and a distance from the first of them.
inline FaceDescriptor MakeDescriptor(int person, double distance = 0, int direction = 100)
{
    FaceDescriptor descriptor{};
    descriptor[static_cast<size_t>(person)] = 1;
    descriptor[static_cast<size_t>(direction)] += static_cast<float>(distance);
    return descriptor;
}

class PeopleTest : public CatalogTest {
protected:
    using Request = CDatabaseRequestManager;

    void SetUp() override
    {
        for (const char* const name : {"a.jpg", "b.jpg", "below/c.jpg"})
            WritePicture(name);
        OpenPeople();
        Scan();
    }
    void TearDown() override { ClosePeople(); }

    void OpenPeople()
    {
        Open();
        people = std::make_shared<CCatalogPeople>(*data, FaceSettings{.detection = false});
        catalog = std::make_unique<CFaceCatalog>(*data->GetDatabase());
        recognition = std::make_unique<CDLibFaceRecognition>(*catalog);
        ASSERT_TRUE(recognition->LoadDescriptors());
    }
    void ClosePeople()
    {
        if (people)
            people->Stop(); // the catalog holds it, too
        people.reset();
        recognition.reset();
        catalog.reset();
        Close();
    }

    // Before the people's side is asked for the first time: it reads the descriptors then.
    CDBDetectedFaceRec AddFace(const std::string& picture, const FaceDescriptor& descriptor, double x = 0.2)
    {
        std::vector<CDBDetectedFaceRec> faces(1);
        faces[0].ASSET_ID = Entry(picture)->GetAssetID(LoadMode::Catalog);
        faces[0].DESC_ID = recognition->AddFaceDescriptor(descriptor);
        faces[0].alignment = faces[0].display = {x, 0.5, 0.1, 0.1};
        EXPECT_TRUE(catalog->Do(Request::AddDetectedFaces, faces));
        return faces[0];
    }
    CDBRecognizedPersonRec GetLink(int64_t descriptorID)
    {
        CDBRecognizedPersonRec link;
        static_cast<void>(catalog->Do(Request::GetRecognizedPersonRec, descriptorID, link));
        return link;
    }

    std::shared_ptr<CCatalogPeople> people;
    std::unique_ptr<CFaceCatalog> catalog;
    std::unique_ptr<CDLibFaceRecognition> recognition; // as if another program had found the faces
};
