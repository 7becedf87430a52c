// CBatchRenameFileDlg: people put rules together and see at once what the files would be called.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/BatchRename/CBatchFileRenameController.h"

class CPresetControl;
class CRenamePreview;
class QListWidget;
class QListWidgetItem;
class QScrollArea;
class QToolButton;

class CBatchRenameFileDlg final : public CMirellDialog {
    Q_OBJECT

public:
    // The values are the caller's; it begins with them.
    CBatchRenameFileDlg(
        QWidget* owner, std::shared_ptr<const CBatchFileRenameController> files, CBatchFileRenameParams& params);

    void done(int result) override;

private:
    QLayout* MakeRuleList();
    void FillRules(int current);
    void ShowRule(int row);
    void AddRule();
    void RemoveRule();
    void MoveRule(int by);
    void TakeOrder(); // after a rule was dragged
    void OnRuleChanged();
    void OnChanged();

    CBatchFileRenameParams& m_params;
    CPresetControl* m_presets = nullptr;
    CRenamePreview* m_preview;
    QListWidget* m_rules;
    QScrollArea* m_page;
    QToolButton *m_add, *m_remove, *m_up, *m_down;
};
