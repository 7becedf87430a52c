// CImportMetadataDialog: what all imported pictures are given: metadata, categories, the tag.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Import/Run/ImportSettings.h"

class CDataManager;
class CMetadataPresetForm;
class CPropsAssignTree;

class CImportMetadataDialog : public CMirellDialog {
    Q_OBJECT

public:
    CImportMetadataDialog(QWidget* owner, CDataManager& dataManager, const ImportMetadata& metadata);
    ~CImportMetadataDialog() override;

    [[nodiscard]] const ImportMetadata& GetMetadata() const { return m_metadata; }

private:
    [[nodiscard]] std::optional<QString> ChooseKeywords(const QString& text);
    QWidget* MakeCategories();
    void ListCategories();
    void ShowCategories();
    void AddCategory();

    CDataManager& m_data;
    ImportMetadata m_metadata;
    CatalogBranches m_all; // once they are read
    CPropsAssignTree* m_categories;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
