// CPropsGroupContainer: rows of fields under the titles of their groups.
#pragma once

#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Products/Mirell/Properties/CPropsControl.h"
#include "Products/Mirell/Properties/CPropsMetadataView.h"

class CDataManager;

class CPropsGroupContainer : public CPropsColumn {
    Q_OBJECT
public:
    CPropsGroupContainer(const CDataManager& dataManager, QString page, QWidget* parent = nullptr); // see RememberOpen

    void SetFields(const std::vector<METADATA_TAG>& tags); // builds the rows anew when they are others
    [[nodiscard]] const std::vector<METADATA_TAG>& GetFields() const { return m_tags; }

    void ShowValues(const MergedValueMap& values);
    void ShowLoading();
    void SetLocked(bool locked); // fields that lie in files
    [[nodiscard]] std::vector<FieldEdit> GetEdits() const;
    void FocusField(METADATA_TAG tag); // opens its group
    [[nodiscard]] CPropsControl* FindRow(METADATA_TAG tag) const;

Q_SIGNALS:
    void Modified();

private:
    struct Group {
        CPropsGroup* widget;
        std::vector<CPropsControl*> rows;
    };

    Group MakeGroup(const PropsGroupInfo& info, const std::vector<METADATA_TAG>& tags);
    void OnRowModified(const CPropsControl& row);
    void HideEmptyRows(const MergedValueMap& values);

    const CDataManager& m_dataManager;
    const QString m_page;
    std::vector<METADATA_TAG> m_tags;
    std::vector<Group> m_groups;
    bool m_isMirroring = false;
};
