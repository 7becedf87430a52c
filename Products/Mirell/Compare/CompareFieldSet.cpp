#include "Products/Mirell/Compare/CompareFieldSet.h"

#include "Common/Settings/CCompareOptions.h"

using orv::CCompareOptions;

namespace {

struct Members {
    orv::Option<QString> CCompareOptions::*fields;
    orv::Option<bool> CCompareOptions::*switches[7];
};
// By place; the switches in the order of those below.
constexpr Members s_members[] = {
    {&CCompareOptions::imageMetaDataFields,
        {&CCompareOptions::imageShowFileName, &CCompareOptions::imageShowFileSize, &CCompareOptions::imageShowDims,
            &CCompareOptions::imageShowType, &CCompareOptions::imageShowDate, &CCompareOptions::imageFieldNames,
            &CCompareOptions::imageShowMetaData}},
    {&CCompareOptions::thumbMetaDataFields,
        {&CCompareOptions::thumbShowFileName, &CCompareOptions::thumbShowFileSize, &CCompareOptions::thumbShowDims,
            &CCompareOptions::thumbShowType, &CCompareOptions::thumbShowDate, &CCompareOptions::thumbFieldNames,
            &CCompareOptions::thumbShowMetaData}},
    {&CCompareOptions::propPanelMetaDataFields,
        {&CCompareOptions::propPanelShowFileName, &CCompareOptions::propPanelShowFileSize,
            &CCompareOptions::propPanelShowDims, &CCompareOptions::propPanelShowType,
            &CCompareOptions::propPanelShowDate, &CCompareOptions::propPanelFieldNames,
            &CCompareOptions::propPanelShowMetaData}},
};
constexpr bool CompareFieldSet::*s_switches[] = {&CompareFieldSet::showFileName, &CompareFieldSet::showFileSize,
    &CompareFieldSet::showDimensions, &CompareFieldSet::showType, &CompareFieldSet::showDate,
    &CompareFieldSet::showFieldNames, &CompareFieldSet::showMetadata};

} // namespace

CompareFieldSet CompareFieldSet::Load(const CCompareOptions& options, Place place)
{
    const Members& members = s_members[int(place)];
    CompareFieldSet set;
    set.fields = options.*members.fields;
    for (size_t i = 0; i < std::size(s_switches); ++i)
        set.*s_switches[i] = options.*members.switches[i];
    return set;
}

void CompareFieldSet::Save(CCompareOptions& options, Place place) const
{
    const Members& members = s_members[int(place)];
    options.*members.fields = fields;
    for (size_t i = 0; i < std::size(s_switches); ++i)
        options.*members.switches[i] = this->*s_switches[i];
}
