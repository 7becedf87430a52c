// CIptcSeperatorConflictDlg: values with commas or semicolons in them can't be edited as one text. What shall stand
// there?
#pragma once

#include "Common/Metadata/Fields.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Properties/FieldEdit.h"

namespace orv {
class COptions;
}
class QCheckBox;
class QLineEdit;
class QRadioButton;

class CIptcSeperatorConflictDlg : public CMirellDialog {
    Q_OBJECT

public:
    // What the pictures are to be given so that their values can be edited; empty: they stay. The person may have said
    // earlier what is to be done.
    [[nodiscard]] static std::vector<FieldEdit> AskForEdits(QWidget* owner, orv::COptions& options, METADATA_TAG field);

    void accept() override;

private:
    CIptcSeperatorConflictDlg(QWidget* owner, orv::COptions& options, METADATA_TAG field);

    orv::COptions& m_options;
    const METADATA_TAG m_field;
    QRadioButton *m_replace, *m_leave;
    QLineEdit* m_character;
    QCheckBox *m_both, *m_dontAsk;
};
