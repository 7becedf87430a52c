// CFilterDlg: a sheet in the edit panel, with all that the pages have in common: title, presets, what limits the
// filter, and the buttons. Apply keeps it open, Done closes it.
#pragma once

#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"

#include <QWidget>

#include <set>

class CPresetControl;
class CPropsGroup;
class QLabel;
class QPushButton;
class QToolButton;

namespace orv {

class CFilterLimitsPanel;
class CTabFilterSheet;

class CFilterDlg final
    : public QWidget
    , public IEditFilter {
    Q_OBJECT

public:
    CFilterDlg(CEditMgr& session, std::unique_ptr<CTabFilterSheet> sheet); // which shows a page

    [[nodiscard]] CTabFilterSheet& Sheet() const { return *m_pSheet; }

    [[nodiscard]] QString GetFilterName() const override;
    [[nodiscard]] FilterTraits GetTraits() const override;
    [[nodiscard]] FilterRun GetRun() const override;
    [[nodiscard]] bool HasChanges() const override;
    [[nodiscard]] std::optional<NewLayerResult> GetNewLayer() const override;
    [[nodiscard]] std::optional<FrequencySplit> GetFrequencySplit() const override;
    void PrepareApply() override;
    void OnApplied(bool staysOpen) override;
    void OnPictureChanged() override;

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] QLayout* MakeHead();
    [[nodiscard]] QLayout* MakeButtons();
    void OnPageShown();
    void OnValuesChanged();
    void Apply(CFilterSession::Then then);

    CEditMgr& m_session;
    CTabFilterSheet* m_pSheet;
    QLabel* m_pTitle = nullptr;
    QToolButton *m_pWarning = nullptr, *m_pBefore = nullptr, *m_pFullScreen = nullptr;
    CPropsGroup* m_pPresetGroup;
    CPresetControl* m_pPresets = nullptr;
    CFilterLimitsPanel* m_pLimits;
    QPushButton *m_pApply = nullptr, *m_pDone = nullptr;
    std::set<int> m_shownPages;
};

} // namespace orv
