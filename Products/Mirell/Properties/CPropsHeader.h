// CPropsHeader: what people decide about a picture at a glance: tagged, stars, colour label, and its categories.
#pragma once

#include "Products/Mirell/Properties/FieldEdit.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <QWidget>

class CRatingCtrl;
class QCheckBox;
class QLabel;

class CPropsHeader : public QWidget {
    Q_OBJECT
public:
    explicit CPropsHeader(QWidget* parent = nullptr);

    [[nodiscard]] static std::vector<METADATA_TAG> GetTags();
    void ShowValues(const MergedValueMap& values);
    void SetRows(bool withRating, bool withCategories); // a person may want neither

Q_SIGNALS:
    void Edited(std::vector<FieldEdit> edits);

private:
    // Asks first when the pictures had different ones. No: shows them as they were.
    void Decide(METADATA_TAG tag, int question, const QString& value);

    QCheckBox* m_tagged;
    CRatingCtrl* m_rating;
    QLabel* m_categories;
    bool m_hasCategories = true;
    MergedValueMap m_values;
};
