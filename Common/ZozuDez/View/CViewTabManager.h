// CViewTabManager: the canvas of Edit and Develop: the view with its original, current and preview pictures, the
// rulers, the navigator and the bar below.
#pragma once

#include "Common/ZozuDez/Session/IViewTabManager.h"
#include "Common/ZozuDez/View/Rulers/CRulerControls.h"

#include <QWidget>

#include <array>

class QHBoxLayout;
class QToolButton;

namespace orv {

class CEditDIBView;
class CEditMgr;

class CViewTabManager final
    : public QWidget
    , public IViewTabManager {
    Q_OBJECT

public:
    explicit CViewTabManager(QWidget* parent = nullptr);
    ~CViewTabManager() override;

    // It attaches itself. Either may go first.
    void SetEditSession(CEditMgr* session);
    [[nodiscard]] CEditDIBView& View() const { return *m_pView; }

    [[nodiscard]] EditViewport GetViewport() const override;
    [[nodiscard]] QSize GetScreenSize() const override;
    void SelectTab(ViewTab tab) override;
    void SetViewImage(const ViewImage& image) override { SetTabImage(ViewTab::Preview, image); }
    void ShowFullScreen(const CDIBPtr& picture) override;
    void KeepViewPosition(const QTransform& geometry) override;

    [[nodiscard]] ViewTab GetCurrentTab() const { return m_showsOriginal ? ViewTab::Original : m_tab; }
    // In the place of what the tab has of the document; the original is its auxiliary image. Empty: that again.
    void SetTabImage(ViewTab tab, const ViewImage& image);
    void ShowOriginal(bool show); // while a key or the button is held; the tab stays selected

    void ShowRulers(bool show); // and the guides with them
    [[nodiscard]] bool AreRulersShown() const { return m_showsRulers; }
    void SetRulerUnit(RulerUnit unit);
    void SetRulerResolution(double across, double down); // pixels per inch

    // In the corner, while the picture is larger than the view. The choice is remembered.
    void ShowNavigator(bool show);
    [[nodiscard]] bool IsNavigatorShown() const { return m_showsNavigator; }
    void ShowViewChrome(bool show); // off: no rulers, navigator or bar for a while

    // The bar has Original at its left, and the zoom at its right.
    enum class BarPlace { Left, Middle, Right };
    void AddToBottomBar(QWidget* widget, BarPlace place);

Q_SIGNALS:
    void ViewportChanged();
    void TabChanged(orv::ViewTab tab); // also by ShowOriginal
    void RulersShown(bool areShown);
    void RulerUnitChosen(orv::RulerUnit unit);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    [[nodiscard]] QWidget* MakeBottomBar();
    [[nodiscard]] QWidget* MakeNavigator();
    void ShowTab();
    void ShowChrome();
    void OnGeometryChanged();

    CEditDIBView* m_pView;
    std::array<CRulerControls*, 2> m_rulers{};
    QWidget *m_pCorner, *m_pNavigator, *m_pBottomBar;
    QWidget* m_pZoom = nullptr;
    QToolButton *m_pOriginal = nullptr, *m_pNavigatorButton = nullptr;
    std::array<QHBoxLayout*, 3> m_barPlaces{};

    ViewTab m_tab = ViewTab::Current;
    std::array<ViewImage, 3> m_images; // by tab
    EditViewport m_toldViewport;
    bool m_showsOriginal = false, m_showsRulers = false, m_showsNavigator = true, m_showsChrome = true;
};

} // namespace orv
