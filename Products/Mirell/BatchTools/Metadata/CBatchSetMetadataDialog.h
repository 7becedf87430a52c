// CBatchSetMetadataDialog: a person fills in what many files are to say, and sees what comes of it in each.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/BatchTools/Metadata/CBatchSetMetadata.h"

class CFieldRow;
class CMetadataPreviewModel;
class CPresetControl;
class QCheckBox;
class QComboBox;
class CMirellIntegerEdit;
class QTabWidget;

class CBatchSetMetadataDialog : public CMirellDialog {
    Q_OBJECT

public:
    CBatchSetMetadataDialog(QWidget* owner, CBatchSetMetadata& settings, const CDirRefTable& files, CDataManager& data);
    ~CBatchSetMetadataDialog() override;

    void accept() override; // asks about read-only files first

private:
    QWidget* MakeTemplates();
    QWidget* MakePages();
    QWidget* MakePage(SetField::Page page);
    QWidget* MakeOptions();
    QWidget* MakePreview();
    void ListKeywords();

    void ShowSettings();
    void OnChanged();
    void ShowPreviewOf(METADATA_TAG tag);
    void Reset();
    void RestorePage();
    void RememberPage() const;

    CBatchSetMetadata& m_settings;
    const CDirRefTable m_files;
    CDataManager& m_data;
    std::vector<CFieldRow*> m_rows;

    CPresetControl* m_templates = nullptr;
    QTabWidget *m_pages, *m_iptcPages;
    QCheckBox *m_onlyEmpty, *m_isKept;
    CMirellIntegerEdit* m_startNumber;
    QComboBox* m_previewField;
    CMetadataPreviewModel* m_preview;

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
