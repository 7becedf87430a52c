// CPropsGroupContainer: rows of fields under the titles of their groups.
#pragma once

#include "Products/Mirell/Properties/CPropertyDialog.h"
#include "Products/Mirell/Properties/CPropsControl.h"
#include "Products/Mirell/Properties/CPropsFoldingColumn.h"
#include "Products/Mirell/Properties/CPropsMetadataView.h"

#include <set>

class CDataManager;
class CPropsFactsGroup;
struct MakerNoteFacts;

class CPropsGroupContainer : public CPropsFoldingColumn {
    Q_OBJECT
public:
    explicit CPropsGroupContainer(CDataManager& dataManager, QWidget* parent = nullptr);

    // Builds the rows anew. Each view remembers which of its groups are open.
    void SetFields(const std::vector<METADATA_TAG>& tags, const QString& view);
    [[nodiscard]] const std::vector<METADATA_TAG>& GetFields() const { return m_tags; }

    using Typed = CPropertyDialog::Typed;
    void ShowValues(const MergedValueMap& values, Typed typed = Typed::Forgotten);
    void ShowMakerNote(const MakerNoteFacts& note);
    void ShowLoading(int pictures);
    void SetLocked(bool locked); // fields that lie in files
    [[nodiscard]] std::vector<FieldEdit> GetEdits() const;
    void GoOn(); // they are being written
    // As if somebody had typed them. Those whose fields have no row are kept and come back with GetEdits.
    void TakeEdits(const std::vector<FieldEdit>& edits);
    void FocusField(METADATA_TAG tag); // opens its group
    [[nodiscard]] CPropsControl* FindRow(METADATA_TAG tag) const;

Q_SIGNALS:
    void Modified();
    void SeparatorsFound(METADATA_TAG tag); // see CPropsControl

private:
    struct Group {
        CPropsGroup* widget;
        std::vector<CPropsControl*> rows;
    };

    Group MakeGroup(const PropsGroupInfo& info, const std::vector<METADATA_TAG>& tags);
    void OnRowModified(const CPropsControl& row);
    void HideEmptyRows(const MergedValueMap& values);
    void ShowList(CPropsControl& row);

    CDataManager& m_dataManager;
    QString m_page;
    std::vector<METADATA_TAG> m_tags;
    CPropsFactsGroup* m_makerNote = nullptr;
    std::vector<Group> m_groups;
    std::vector<FieldEdit> m_withoutRow; // of a preset
    std::set<METADATA_TAG> m_mirrored;   // rows that show what was typed into their paired ones
    bool m_isMirroring = false;
};
