// CPropsFileDlg: the page with what the file system and the picture's header tell, and two switches of the file.
#pragma once

#include "Products/Mirell/Properties/CPropertyDialog.h"

class CDataManager;
class CPropsGroupContainer;

class CPropsFileDlg : public CPropertyDialog {
    Q_OBJECT
public:
    explicit CPropsFileDlg(const CDataManager& dataManager, QWidget* parent = nullptr);

    [[nodiscard]] bool IsApplicable(const CDirRefTable& selection) const override { return !selection.IsEmpty(); }
    [[nodiscard]] std::vector<METADATA_TAG> GetTags() override;
    void UpdateProperties(const CDirRefTable& selection, const MergedValueMap& values) override;
    void ShowLoading() override;

private:
    CPropsGroupContainer* m_fields;
};
