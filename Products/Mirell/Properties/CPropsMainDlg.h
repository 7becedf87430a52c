// CPropsMainDlg: the page with what pictures say about themselves: camera, place, description.
#pragma once

#include "Products/Mirell/Properties/CPropertyDialog.h"

class CDataManager;
class CPropsGroupContainer;

class CPropsMainDlg : public CPropertyDialog {
    Q_OBJECT
public:
    explicit CPropsMainDlg(const CDataManager& dataManager, QWidget* parent = nullptr);

    void SetView(const QString& name); // see CPropsMetadataView
    void FocusField(METADATA_TAG tag);
    void SetKnownKeywords(const QStringList& names);

    [[nodiscard]] bool IsApplicable(const CDirRefTable& selection) const override;
    [[nodiscard]] std::vector<METADATA_TAG> GetTags() const override;
    void UpdateProperties(const CDirRefTable& selection, const MergedValueMap& values) override;
    void ShowLoading() override;
    [[nodiscard]] std::vector<FieldEdit> GetEdits() const override;

private:
    void CompleteKnownValues();

    const CDataManager& m_dataManager;
    CPropsGroupContainer* m_fields;
    QStringList m_keywords;
};
