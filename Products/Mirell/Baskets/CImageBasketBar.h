// CImageBasketBar: the pane of the baskets: a tab for each, the pictures of the active one, and what became of those
// that can't be found.
#pragma once

#include <QWidget>

#include <memory>

class CImageBasket;
class CImageBasketGroup;
class IBrowser;
class QLabel;
class QTabBar;
class QToolButton;

class CImageBasketBar : public QWidget {
    Q_OBJECT

public:
    CImageBasketBar(IBrowser& browser, CImageBasketGroup& baskets);
    ~CImageBasketBar() override;

    [[nodiscard]] CImageBasket& Basket() const { return *m_basket; }

Q_SIGNALS:
    void NewBasketWanted();
    void RenameWanted(); // of the active one
    void MenuWanted(QPoint globalPosition);

protected:
    void showEvent(QShowEvent* event) override;

private:
    void ShowTabs();
    void ShowMissing();

    CImageBasketGroup& m_baskets;
    QTabBar* m_tabs;
    QToolButton* m_new;
    std::unique_ptr<CImageBasket> m_basket;
    QWidget* m_foot;
    QLabel* m_missing;
    QToolButton* m_removeGone;
};
