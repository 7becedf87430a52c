// CTabFilterSheet: one page, or several under tabs, of which the shown one is the filter.
//
//     auto sheet = std::make_unique<CTabFilterSheet>(host);
//     sheet->AddPage(new CMyPage(*sheet));
//     sheet->ShowPage(0);
#pragma once

#include "Common/ZozuDez/Filters/CTabFilterPage.h"
#include "Common/ZozuDez/Filters/IDialogFilterCB.h"
#include "Common/ZozuDez/Filters/IFilterBase.h"

#include <QWidget>

class QTabBar;

namespace orv {

class CTabFilterSheet
    : public QWidget
    , public IFilterBase
    , public IDialogFilterCB {
    Q_OBJECT

public:
    explicit CTabFilterSheet(IFilterCB& host);

    void AddPage(CTabFilterPage* page); // takes it
    void ShowPage(int index);
    [[nodiscard]] int GetPageCount() const { return int(m_pages.size()); }
    [[nodiscard]] int GetPageIndex() const { return m_current; }
    [[nodiscard]] QWidget* GetTabs() const; // above the page, unless a dialog takes them
    void ShowClipping(bool show);
    void SuspendTools(bool suspend); // while the mouse paints a mask, pages get none
    void Close();                    // the host hears nothing of it afterwards

    [[nodiscard]] QString GetFilterName() const override;
    [[nodiscard]] FilterTraits GetTraits() const override;
    [[nodiscard]] FilterRun GetRun() const override;
    [[nodiscard]] bool HasChanges() const override;
    [[nodiscard]] std::optional<NewLayerResult> GetNewLayer() const override;
    [[nodiscard]] std::optional<FrequencySplit> GetFrequencySplit() const override;
    void PrepareApply() override { GetCurrentPage().PrepareApply(); }
    void OnPictureChanged() override;

    [[nodiscard]] CTabFilterPage& GetCurrentPage() const override { return *m_pages.at(size_t(m_current)); }
    [[nodiscard]] QString GetSettingsText() const override;
    bool LoadSettings(const QString& text) override;

    [[nodiscard]] IFilterCB& GetFilterHost() const override { return m_host; }
    void UpdatePreview() override;
    IEditTool* SelectTool(ViewToolKind kind) override;
    void RequestDone() override { Q_EMIT DoneRequested(); }

Q_SIGNALS:
    void PageShown();
    void ValuesChanged();
    void DoneRequested();

private:
    IFilterCB& m_host;
    QTabBar* m_pTabs;
    std::vector<CTabFilterPage*> m_pages;
    int m_current = -1;
    bool m_showsClipping = false, m_isClosed = false, m_areToolsSuspended = false;
};

} // namespace orv
