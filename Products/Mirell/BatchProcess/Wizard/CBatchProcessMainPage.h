// CBatchProcessMainPage: the wizard's first page: the operations and their settings, the files, and a preview.
//
// It is the host of the settings pages, which are those of the editor's filters. Their values go into the profile.
#pragma once

#include "Common/PImage/ImageHistogram.h"
#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/ZozuDez/Filters/IDialogFilterCB.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Products/Mirell/BatchProcess/Wizard/BatchProcessRun.h"
#include "Products/Mirell/BatchProcess/Wizard/CBatchPreview.h"

class CBatchFileList;
class CPresetControl;
class CPropsColumn;
class CZoomSlider;
class QLabel;
class QListWidget;
class QListWidgetItem;
class QToolButton;

namespace orv {
class CEditDIBView;
class CEditViewTool;
class CSliderTabFilterPage;
} // namespace orv

class CBatchProcessMainPage final
    : public CMirellPropertyPage
    , private orv::IDialogFilterCB
    , private orv::IFilterCB
    , private orv::IFilterPictures
    , private orv::IFilterPreview
    , private orv::IHostAppCB {
    Q_OBJECT

public:
    explicit CBatchProcessMainPage(BatchProcessRun& run);
    ~CBatchProcessMainPage() override;

    [[nodiscard]] bool IsComplete() const override { return !m_run.files.IsEmpty(); }
    void OnSetActive() override;
    bool OnWizardNext() override;

    void ResetAll();        // operations and settings
    void RememberProfile(); // as the one that was used last

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    [[nodiscard]] QWidget* MakeSide();
    [[nodiscard]] QWidget* MakeOperations();
    [[nodiscard]] QLayout* MakePreview();

    void SetProfile(const CBatchProfile& profile);
    void ShowRow(int row);
    void ShowChecks();
    void OnChecked(const QListWidgetItem& item);
    [[nodiscard]] std::optional<BatchOperationId> GetShownOperation() const; // nothing: the original or the result

    void Render();
    void TakePictures(const CBatchPreview::Pictures& pictures);
    void ShowPicture();
    void ShowFacts();
    void ShowBefore(bool show);
    [[nodiscard]] bool ShowsInput() const;

    // What the settings pages ask for.
    [[nodiscard]] IFilterCB& GetFilterHost() const override { return const_cast<CBatchProcessMainPage&>(*this); }
    void UpdatePreview() override;
    orv::IEditTool* SelectTool(orv::ViewToolKind kind) override;
    [[nodiscard]] std::optional<QSize> GetFullSize() const override;
    void RequestDone() override { }
    [[nodiscard]] IHostAppCB& GetHost() override { return *this; }
    [[nodiscard]] IFilterPictures& FilterPictures() override { return *this; }
    [[nodiscard]] IFilterPreview& FilterPreview() override { return *this; }
    [[nodiscard]] orv::CDIBPtr GetSourceImage() const override { return m_pictures.before.picture; }
    [[nodiscard]] orv::CDIBPtr GetSourceThumbnail(int longerSide) const override;
    [[nodiscard]] const orv::ImageHistogram& GetHistogram() override;
    [[nodiscard]] QString FormatMetadataText(const QString& text) const override
    {
        return text == m_pictures.text ? m_pictures.filledText : text; // the preview has read the file
    }
    [[nodiscard]] QString PickMetadataFields() override;

    BatchProcessRun& m_run;
    CPresetControl* m_presets = nullptr;
    QListWidget* m_operations = nullptr;
    CBatchFileList* m_files = nullptr;
    CPropsColumn* m_settings = nullptr;
    orv::CSliderTabFilterPage* m_page = nullptr;

    orv::CEditDIBView* m_view = nullptr;
    std::unique_ptr<orv::CEditViewTool> m_pTool;
    QToolButton *m_previous = nullptr, *m_next = nullptr, *m_original = nullptr;
    CZoomSlider* m_zoom = nullptr;
    QLabel* m_facts = nullptr;
    CBatchPreview::Pictures m_pictures;
    orv::CDIBPtr m_source; // what the shown operation gets, as the page last heard of it
    orv::ImageHistogram m_histogram;
    bool m_showsBefore = false, m_hasNewSource = false;
    CBatchPreview m_preview;
};
