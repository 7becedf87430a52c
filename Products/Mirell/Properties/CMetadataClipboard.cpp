#include "Products/Mirell/Properties/CMetadataClipboard.h"

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

using orv::Str;
using orv::TextId;

namespace {

bool IsPosition(METADATA_TAG tag)
{
    return tag >= MDSF_EXIF_GPSLATITUDEREF && tag <= MDSF_EXIF_GPSLONGITUDE;
}

bool Has(const MergedValueMap& values, bool (*belongs)(METADATA_TAG))
{
    return std::any_of(values.begin(), values.end(),
        [belongs](const auto& value) { return belongs(value.first) && !value.second.IsEmpty(); });
}

FieldEdit MakeEdit(METADATA_TAG tag, const MergedValue& value)
{
    FieldEdit edit{tag};
    edit.isWholeList = !IsAssignedField(tag) && !IsListOfWords(tag); // a picture keeps the keywords that it has
    for (const MergedValue::Item& item : value.items)
        if (IsAssignedField(tag))
            edit.addedIDs.push_back(item.id);
        else
            edit.added += item.text;

    MetadataValue::Items items;
    int number = 0;
    if (orv::FileTime time{}; value.value.GetFileTime(time))
        edit.time = time;
    else if (value.value.GetList(items) && !items.empty())
        edit.text = items.front().KEY;
    else if (value.value.GetInteger(number))
        edit.text = QString::number(number);
    else
        value.value.GetText(edit.text);
    return edit;
}

} // namespace

CMetadataClipboard& CMetadataClipboard::Get()
{
    static CMetadataClipboard clipboard;
    return clipboard;
}

// No dates: other pictures were taken at other times.
std::vector<METADATA_TAG> CMetadataClipboard::GetTags()
{
    std::vector<METADATA_TAG> tags{MDSF_DB_CAPTION, MDSF_DB_AUTHOR, MDSF_DB_NOTES, MDSF_DB_LABEL, MDSF_DB_RATING,
        MDSF_DB_KEYWORDS, MDSF_DB_CATEGORIES, MDSF_DB_COLLECTIONS};
    for (METADATA_TAG tag = MDSF_EXIF_GPSLATITUDEREF; tag <= MDSF_EXIF_GPSLONGITUDE; ++tag)
        tags.push_back(tag);
    for (const FieldInfo& field : GetMetadataFields())
        if (IsIptcField(field.tag) && field.tag != MDSF_IPTC_DATETIMECREATED)
            tags.push_back(field.tag);
    return tags;
}

std::optional<CMetadataClipboard::Parts> CMetadataClipboard::AskForParts(QWidget* owner, const MergedValueMap& values)
{
    CMirellDialog dialog(owner, Str(59115, "Copy metadata"), 360);
    const auto add = [&dialog](int text, bool isThere) {
        auto* box = new QCheckBox(Str(text));
        box->setChecked(isThere);
        box->setEnabled(isThere);
        dialog.Body()->addWidget(box);
        return box;
    };
    const QCheckBox* iptc = add(TextId(59116, "Description, creator and rights (IPTC)"), Has(values, IsIptcField));
    const QCheckBox* catalog
        = add(TextId(59117, "Rating, label, keywords and other catalog data"), Has(values, IsCatalogField));
    const QCheckBox* position = add(TextId(59118, "Place (GPS position)"), Has(values, IsPosition));
    QPushButton* action = dialog.SetAction(Str(59119, "Copy"));
    const auto update = [=] { action->setEnabled(iptc->isChecked() || catalog->isChecked() || position->isChecked()); };
    for (const QCheckBox* box : {iptc, catalog, position})
        QObject::connect(box, &QCheckBox::toggled, action, update);
    update();
    if (dialog.exec() != QDialog::Accepted)
        return {};
    return Parts{iptc->isChecked(), catalog->isChecked(), position->isChecked()};
}

void CMetadataClipboard::Copy(const MergedValueMap& values, Parts parts)
{
    m_edits.clear();
    for (const auto& [tag, value] : values) {
        const bool isWanted = IsIptcField(tag) ? parts.iptc : IsCatalogField(tag) ? parts.catalog : parts.position;
        if (isWanted && !value.IsEmpty())
            m_edits.push_back(MakeEdit(tag, value));
    }
    AddPairedFields(m_edits);
}
