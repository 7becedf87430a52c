// CPropsFileDlg: the page with what the file system and the picture's header tell, and the switch that protects files.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Properties/CPropertyDialog.h"
#include "Products/Mirell/Properties/PropsFacts.h"

class CPropsAudioDlg;
class CPropsFactsGroup;
class QCheckBox;

class CPropsFileDlg : public CPropertyDialog {
    Q_OBJECT
public:
    explicit CPropsFileDlg(QWidget* parent = nullptr);
    ~CPropsFileDlg() override;

    [[nodiscard]] bool IsApplicable(const CDirRefTable& selection) const override { return !selection.IsEmpty(); }
    void UpdateProperties(const CDirRefTable& selection, const MergedValueMap& values, Typed typed) override;

Q_SIGNALS:
    void FolderRequested(const DirEntryRefCountPtr& folder);

private:
    CPropsFactsGroup* m_file;
    CPropsFactsGroup* m_picture;
    CPropsFactsGroup* m_shot;
    CPropsAudioDlg* m_note;
    QCheckBox* m_readOnly;
    DirEntryRefCountPtr m_folder;

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    int m_run = 0; // what an older one still tells is about another selection
};
