// CSetDialog: makes, changes and deletes the sets of one kind, and chooses one.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/AssignmentSets/SetKind.h"

class CPresetControl;
class QGridLayout;
class QLineEdit;
class CMirellIntegerEdit;

class CSetDialog : public CMirellDialog {
public:
    CSetDialog(QWidget* owner, const SetKind& kind, const QString& name); // empty: a new set
    void accept() override;                                               // what isn't saved yet gets a name first

    [[nodiscard]] QString GetName() const; // of the chosen one

private:
    void TakeSet();
    void ShowSet();
    void OnResized();
    [[nodiscard]] bool CheckNames();

    const CatalogKind m_kind;
    const std::unique_ptr<AssignmentSet> m_set;
    // What was typed at every place, whatever the size is now: who types 10 columns has 1 for a moment.
    const std::unique_ptr<AssignmentSet> m_typed;
    CPresetControl* m_presets;
    CMirellIntegerEdit *m_columns, *m_rows;
    QGridLayout* m_grid;
    std::vector<QLineEdit*> m_fields; // row by row
};
