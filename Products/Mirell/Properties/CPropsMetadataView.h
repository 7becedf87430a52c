// CPropsMetadataView: which fields the metadata page shows, and in which order. Four views come with the program;
// others lie in the settings.
#pragma once

#include "Common/Metadata/Fields.h"

#include <QStringList>

#include <vector>

class CPropsMetadataView {
public:
    [[nodiscard]] static QStringList GetViewNames(); // the program's own ones first
    [[nodiscard]] static QString GetCurrentViewName();
    static void SetCurrentViewName(const QString& name);

    // The standard view when there is none of this name.
    [[nodiscard]] static std::vector<METADATA_TAG> Load(const QString& name);
};

// The part of the page in which a field stands: the number of its title.
[[nodiscard]] int GetPropsGroupOf(METADATA_TAG tag);
// All parts from top to bottom; those that are read daily start open.
struct PropsGroupInfo {
    int title;
    bool startsOpen;
};
[[nodiscard]] std::vector<PropsGroupInfo> GetPropsGroups();
