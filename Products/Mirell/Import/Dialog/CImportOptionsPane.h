// CImportOptionsPane: the column of the import dialog that says where pictures go, how they are called and described,
// and what happens afterwards.
#pragma once

#include "Common/Settings/CAcquireOptions.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Import/Run/ImportSettings.h"
#include "Products/Mirell/Import/Source/ImportSources.h"

class CChipList;
class CDataManager;
class CDBDateTimeCtrl;
class CFolderField;
class CFormPage;
class CPresetControl;
class DirEntryRefCountPtr;
class QCheckBox;
class QComboBox;
class QLabel;
struct ImportItem;
struct KnownCard;
struct PlaceholderStyle;

class CImportOptionsPane : public CPropsColumn {
    Q_OBJECT

public:
    CImportOptionsPane(CDataManager& dataManager, const ImportSource& source, const PlaceholderStyle& placeholders);
    ~CImportOptionsPane() override;

    [[nodiscard]] const ImportSettings& GetSettings() const { return m_settings; }
    void Begin(const KnownCard& card);                      // with what was set for it
    [[nodiscard]] orv::TRenameTemplate GetTemplate() const; // without a text, when files keep their names
    void SetSample(const ImportItem* item);                 // whose new name is shown; null: there is none

    // When the import begins: they come again next time.
    void StoreLastUsed();

private:
    CPropsGroup* MakePresets();
    CPropsGroup* MakePlaces();
    CPropsGroup* MakeNames();
    CPropsGroup* MakeMetadata();
    CPropsGroup* MakeAfterwards();
    CPropsGroup* MakeMore();

    void ShowSettings();
    void OnChanged();
    void ShowFormats(); // of the chosen kind of subfolders
    void ListTemplates();
    void ListMetadataPresets();
    void OnMetadataChosen();
    void EditMetadata();
    void ShowKeywords();
    void ChangeKeywords(const std::function<void(QStringList&)>& change);
    void EditTemplates();
    void StoreTemplates();
    void ShowExamples();
    [[nodiscard]] QString PreviewName(const orv::TRenameTemplate& shown) const;

    CDataManager& m_data;
    const ImportSource m_source;
    ImportSettings m_settings;
    ImportSettings m_defaults;
    QJsonObject m_lastUsed, m_ofCard;      // the settings before and after a known card brought its own
    DeletionRule m_ruleOfCard, m_rule;     // the latter can be ticked
    bool m_isWithoutSourceFolders = false; // the settings wanted them, and a camera has none
    orv::RenameTemplates m_templates;
    const std::unique_ptr<const PlaceholderStyle> m_placeholders;
    std::unique_ptr<const ImportItem> m_sample;

    CPresetControl* m_presets = nullptr;
    CFolderField *m_destination, *m_backup;
    QComboBox *m_subfolders, *m_subfolder, *m_template, *m_metadata, *m_apart, *m_date;
    QComboBox* m_apartFolder;
    QCheckBox *m_keepsBackup, *m_turns, *m_deletes, *m_followsRule;
    QToolButton* m_renames;
    QLabel *m_ofCardNote, *m_folderExample, *m_nameExample, *m_templateIsGone;
    QWidget *m_folderRow, *m_apartRow;
    CChipList* m_keywords;
    CDBDateTimeCtrl* m_fixedDate;

    orv::UiPort m_port{this};
    orv::CThreadStore m_naming; // reads the sample's metadata
};
