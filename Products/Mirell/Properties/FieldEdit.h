// What a person typed into the rows of the properties pane, and how it changes a picture.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Metadata/MetadataValue.h"

#include <functional>
#include <optional>

class QJsonObject;

struct FieldEdit {
    METADATA_TAG tag = -1;

    QString text = {}; // empty clears the field
    // The pictures had different texts: "*" stands for what each of them has.
    bool keepsOwnText = false;
    QString written = {};         // into the same field just before: "*" stands for what each had before that
    bool hasPlaceholders = false; // "<Image:Camera model>" becomes what each picture has, "<01>" a running number
    std::optional<orv::FileTime> time = {}; // of dates

    // Lists: what every picture gets and what none keeps. Everything else stays as each has it, unless `added` is the
    // whole list.
    QStringList added = {}, removed = {};
    bool isWholeList = false;
    std::vector<int64_t> addedIDs = {}, removedIDs = {}; // keywords, categories and collections that are known by id

    // Not none: every comma and semicolon inside a value becomes this one, and nothing else changes.
    QChar separator = {};

    // It follows from an edit of the other field that says the same. Who removes "DIGITAL CAMERA" from the EXIF data
    // keeps his captions; who clears a caption clears both.
    bool isOfPair = false;
    // A preset's date: the other field keeps when each picture was taken.
    bool standsAlone = false;
};

// For journals: a program that was killed goes on with them at its next start.
[[nodiscard]] QJsonObject ToJson(const FieldEdit& edit);
[[nodiscard]] FieldEdit ToFieldEdit(const QJsonObject& json);
[[nodiscard]] QString ToPlainText(const MetadataValue& value); // the same in each language

// The values that a text stands for: "Anna; Bert" are two creators, "Smith, Anna" is one. Fields of which other
// programs know a single value are never taken apart.
[[nodiscard]] QStringList SplitTypedText(METADATA_TAG tag, const QString& text);

// Some facts stand in two fields; both change together.
[[nodiscard]] METADATA_TAG GetPairedField(METADATA_TAG tag); // -1: none
void AddPairedFields(std::vector<FieldEdit>& edits);         // those that are changed themselves stay so

// Into the file or its sidecar first, then into the catalog, so that both say the same. Assignments are left out: see
// ApplyAssignments. MDSF_FILE_READONLY comes alone. Error::message is for people; its code is NotInCatalog when only
// the catalog's own fields failed, which are written also when the file refuses, and WrittenNowhere when both did.
// `index`: of the picture among those that are changed together. `isLeft`: fields that it is true for stay; nobody
// changes the picture meanwhile. On a worker.
constexpr int NotInCatalog = -2, WrittenNowhere = -4;
orv::Result<> ApplyEdits(const DirEntryRefCountPtr& entry, const std::vector<FieldEdit>& edits, int index = 0,
    const std::function<bool(const FieldEdit&)>& isLeft = {});

// Keywords, categories or collections of all pictures at once. Keywords that are new are added at the top.
// Placeholders become what each picture has. `numbers`: the running one of each; none: they begin at 0.
bool ApplyAssignments(const CDirRefTable& entries, const FieldEdit& edit, CDataManager& dataManager,
    const std::vector<int>& numbers = {});
