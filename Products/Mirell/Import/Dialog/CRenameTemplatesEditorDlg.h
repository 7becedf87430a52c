// CRenameTemplatesEditorDlg: people make templates for the names of imported files, and see what comes of them.
//
// Those that come with the program stay as they are: a changed one is saved under another name.
#pragma once

#include "Common/Settings/CAcquireOptions.h"
#include "Common/ThemeLib/CMirellDialog.h"

class CNameTemplateField;
class QCheckBox;
class QComboBox;
class QLabel;
class QToolButton;

class CRenameTemplatesEditorDlg : public CMirellDialog {
    Q_OBJECT

public:
    // `preview` answers what a template makes of the sample; it may take its time on the window's thread only for
    // texts.
    using Preview = std::function<QString(const orv::TRenameTemplate& shown)>;
    CRenameTemplatesEditorDlg(
        QWidget* owner, const orv::RenameTemplates& templates, const QString& current, Preview preview);

    [[nodiscard]] const orv::RenameTemplates& GetTemplates() const { return m_templates; }
    [[nodiscard]] QString GetCurrentName() const;

    void accept() override;

private:
    void Fill(const QString& current);
    void ShowTemplate();
    void TakeTemplate();
    void Add();
    void Delete();
    [[nodiscard]] std::optional<QString> AskForFreeName(const QString& label, const QString& proposal);

    orv::RenameTemplates m_templates;
    const Preview m_preview;
    QComboBox* m_list;
    CNameTemplateField* m_text;
    QCheckBox* m_skipsFilms;
    QLabel* m_example;
    QToolButton* m_delete;
};
