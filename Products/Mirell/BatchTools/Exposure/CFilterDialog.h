// CFilterDialog: the pages of a filter of the editor for many pictures: the same values for all, or own ones for each.
#pragma once

#include "Common/PImage/ImageHistogram.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Session/IFilterCB.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Products/Mirell/BatchTools/Files/BatchSaving.h"
#include "Products/Mirell/BatchTools/Files/CPictureStepper.h"

#include <QTimer>

class CPresetControl;
class QCheckBox;
class QVBoxLayout;

namespace orv {
class CEditDIBView;
class CEditViewTool;
class CSliderTabFilterPage;
class CTabFilterSheet;
} // namespace orv

// What is done to one picture.
struct FilterChoice {
    const orv::FilterDescription* page = nullptr; // not looked at: the picture gets what the one before it got
    orv::FilterValues values = {};
    bool isSkipped = false;
};

class CFilterDialog
    : public CMirellDialog
    , private orv::IFilterCB
    , private orv::IFilterPictures
    , private orv::IFilterPreview
    , private orv::IFilterTools {
    Q_OBJECT

public:
    CFilterDialog(QWidget* owner, const QString& title, std::string_view sheet, BatchSaving& saving,
        const CDirRefTable& pictures);
    ~CFilterDialog() override;

    [[nodiscard]] std::vector<FilterChoice> GetChoices() const; // one for each picture

    void accept() override;

private:
    orv::IHostAppCB& GetHost() override { return m_host; }
    orv::IFilterPictures& FilterPictures() override { return *this; }
    orv::IFilterPreview& FilterPreview() override { return *this; }
    orv::IFilterTools* FilterTools() override { return this; }
    orv::CDIBPtr GetSourceImage() const override { return m_picture; }
    orv::CDIBPtr GetSourceThumbnail(int longerSide) const override;
    const orv::ImageHistogram& GetHistogram() override { return m_histogram; }
    void UpdatePreview() override;
    orv::IEditTool* CreateTool(orv::ToolFamily family, int kind) override;
    [[nodiscard]] orv::IEditTool* GetTool(orv::ToolFamily family) const override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    [[nodiscard]] QWidget* MakePages(std::string_view sheet);
    [[nodiscard]] orv::CSliderTabFilterPage& Page() const;
    void OnPageShown();
    void KeepChoice();
    void ShowChoice();
    void ShowPicture(const orv::CDIBPtr& picture);
    void RenderPreview();

    struct : orv::IHostAppCB {
    } m_host;
    const CDirRefTable m_pictures;
    std::vector<FilterChoice> m_choices;

    orv::CTabFilterSheet* m_sheet = nullptr;
    QVBoxLayout* m_presetPlace;
    CPresetControl* m_presets = nullptr;
    CPictureStepper* m_stepper;
    orv::CEditDIBView *m_before, *m_after;
    std::unique_ptr<orv::CEditViewTool> m_pTool; // of the page; it works in the view that the pointer is over
    QCheckBox *m_forAll, *m_skips;

    orv::CDIBPtr m_picture; // in the size of the preview
    orv::ImageHistogram m_histogram;
    QTimer m_soon;
    int m_round = 0; // previews of an earlier one are out of date
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
