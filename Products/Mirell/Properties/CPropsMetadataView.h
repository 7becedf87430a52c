// CPropsMetadataView: which fields the metadata page shows, and in which order. Four views come with the program;
// people make others, which lie in the settings.
#pragma once

#include "Common/Metadata/Fields.h"

#include <QStringList>

#include <vector>

class CPropsMetadataView {
public:
    std::vector<METADATA_TAG> fields;
    bool showsMakerNotes = true; // what the camera tells in its maker's own words

    [[nodiscard]] static QStringList GetViewNames(); // the program's own ones first
    [[nodiscard]] static QStringList GetOwnViewNames();
    [[nodiscard]] static bool IsReservedName(const QString& name);
    [[nodiscard]] static QString GetCurrentViewName();
    static void SetCurrentViewName(const QString& name);

    // The standard view when there is none of this name.
    [[nodiscard]] static CPropsMetadataView Load(const QString& name);
    // Those that people made. The fields are stored in the order in which the page shows them.
    [[nodiscard]] bool Save(const QString& name) const;
    static bool Remove(const QString& name);

    [[nodiscard]] static bool CanShow(METADATA_TAG tag);

    bool operator==(const CPropsMetadataView&) const = default;
};

// The part of the page in which a field stands: the number of its title.
[[nodiscard]] int GetPropsGroupOf(METADATA_TAG tag);
// All parts from top to bottom; those that are read daily start open.
struct PropsGroupInfo {
    int title;
    bool startsOpen;
};
[[nodiscard]] std::vector<PropsGroupInfo> GetPropsGroups();
