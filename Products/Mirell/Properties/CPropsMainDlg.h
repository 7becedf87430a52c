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
    // Makes the rows, which takes a moment: when the program has nothing else to do, or when they are needed.
    void Prepare();
    void FocusField(METADATA_TAG tag);
    void SetKnownKeywords(const QStringList& names);

    [[nodiscard]] bool IsApplicable(const CDirRefTable& selection) const override;
    [[nodiscard]] std::vector<METADATA_TAG> GetTags() override;
    void UpdateProperties(const CDirRefTable& selection, const MergedValueMap& values) override;
    void ShowLoading() override;
    [[nodiscard]] std::vector<FieldEdit> GetEdits() const override;

private:
    void CompleteKnownValues();

    const CDataManager& m_dataManager;
    CPropsGroupContainer* m_fields;
    QString m_view;
    bool m_isPrepared = false;
    QStringList m_keywords;
};
