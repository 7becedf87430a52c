// CPropsMainDlg: the page with what pictures say about themselves: camera, place, description.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Properties/CPropertyDialog.h"

class CDataManager;
class CPropsGroupContainer;

class CPropsMainDlg : public CPropertyDialog {
    Q_OBJECT
public:
    explicit CPropsMainDlg(CDataManager& dataManager, QWidget* parent = nullptr);
    ~CPropsMainDlg() override;

    void SetView(const QString& name); // see CPropsMetadataView
    // Makes the rows, which takes a moment: when the program has nothing else to do, or when they are needed.
    void Prepare();
    void FocusField(METADATA_TAG tag);
    void SetKnownKeywords(const QStringList& names);
    void FillIn(const std::vector<FieldEdit>& edits); // as if they had been typed

    [[nodiscard]] bool IsApplicable(const CDirRefTable& selection) const override;
    [[nodiscard]] std::vector<METADATA_TAG> GetTags() override;
    void UpdateProperties(const CDirRefTable& selection, const MergedValueMap& values, Typed typed) override;
    void ShowLoading(int pictures) override;
    [[nodiscard]] std::vector<FieldEdit> GetEdits() const override;
    void GoOn() override;

Q_SIGNALS:
    void SeparatorsFound(METADATA_TAG tag); // see CPropsControl

private:
    void CompleteKnownValues();
    void ReadMakerNote(const CDirRefTable& selection);

    CDataManager& m_dataManager;
    CPropsGroupContainer* m_fields;
    QString m_view;
    bool m_isPrepared = false, m_showsMakerNotes = false;
    QStringList m_keywords;

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    int m_run = 0; // what an older one still tells is about another selection
};
