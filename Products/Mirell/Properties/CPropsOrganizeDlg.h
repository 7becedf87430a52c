// CPropsOrganizeDlg: the page on which pictures get their categories, keywords and collections with a tick.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Properties/CPropertyDialog.h"

struct AssignableNode;
class CPropsAssignTree;
class CPropsControl;

class CPropsOrganizeDlg : public CPropertyDialog {
    Q_OBJECT
public:
    explicit CPropsOrganizeDlg(CDataManager& dataManager, std::vector<METADATA_TAG> tags = {}); // without: all
    ~CPropsOrganizeDlg() override;

    void ReloadTrees(); // after somebody changed them
    void FocusKeywords();

    [[nodiscard]] const std::map<METADATA_TAG, CPropsAssignTree*>& GetTrees() const { return m_trees; }

    [[nodiscard]] bool IsApplicable(const CDirRefTable& selection) const override;
    [[nodiscard]] std::vector<METADATA_TAG> GetTags() override;
    void UpdateProperties(const CDirRefTable& selection, const MergedValueMap& values, Typed typed) override;
    void ShowLoading(int pictures) override;
    [[nodiscard]] std::vector<FieldEdit> GetEdits() const override;
    void GoOn() override;

private:
    void SetNodes(METADATA_TAG tag, const std::vector<AssignableNode>& nodes);
    void showEvent(QShowEvent* event) override;

    CDataManager& m_dataManager;
    const std::vector<METADATA_TAG> m_tags;
    std::map<METADATA_TAG, CPropsAssignTree*> m_trees;
    CPropsControl* m_keywords = nullptr; // if any: for new ones, and for those who type faster than they tick
    bool m_isLoaded = false;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
