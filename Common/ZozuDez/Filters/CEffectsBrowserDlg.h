// CEffectsBrowserDlg: the special effects by group, and in the picture's place a thumbnail of each. Choosing one opens
// its page; the browser comes back when that ends.
#pragma once

#include "Common/ZozuDez/Filters/CTabFilterPage.h"

#include <QPointer>

#include <thread>

class QListWidget;
class QListWidgetItem;

namespace orv {

struct FilterDescription;

class CEffectsBrowserDlg final : public CTabFilterPage {
    Q_OBJECT

public:
    explicit CEffectsBrowserDlg(IDialogFilterCB& host);
    ~CEffectsBrowserDlg() override;

    [[nodiscard]] static std::vector<const FilterDescription*> GetEffects(); // that are offered, by title

    [[nodiscard]] FilterRun GetRun(bool) const override { return {}; }
    [[nodiscard]] bool HasEffect() const override { return false; }
    void OnPageShown() override;
    void OnPageHidden() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Open(const FilterDescription& effect);
    void MakeThumbnails(const CDIBPtr& picture);

    const std::vector<const FilterDescription*> m_effects;
    QPointer<QListWidget> m_pThumbnails; // lies over the view
    std::jthread m_painter;
};

} // namespace orv
