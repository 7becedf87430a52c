// CEditPanel: the list of filters, or the page of the one that is open.
#pragma once

#include <QPointer>
#include <QWidget>

#include <span>

class QStackedLayout;

namespace orv {

class CEditMgr;
class CMenuFilter;
struct FilterMenuItem;

// An IEditFilter is shown when it is a QWidget itself, or has this. The widget stays the filter's: the panel is its
// parent only while the filter is open.
class IEditPanelPage {
public:
    [[nodiscard]] virtual QWidget* GetPanelWidget() = 0;

protected:
    ~IEditPanelPage() = default;
};

class CEditPanel final : public QWidget {
    Q_OBJECT

public:
    CEditPanel(CEditMgr& session, std::span<const FilterMenuItem> filters, QWidget* parent = nullptr);
    ~CEditPanel() override;

    [[nodiscard]] CMenuFilter& Menu() const { return *m_pMenu; }
    [[nodiscard]] QString GetTitle() const; // for its pane
    [[nodiscard]] QSize sizeHint() const override { return {300, 600}; }

Q_SIGNALS:
    void TitleChanged(const QString& title);

private:
    void ShowPage(QWidget* page); // null: the list

    CMenuFilter* m_pMenu;
    QStackedLayout* m_pStack;
    QPointer<QWidget> m_pPage;
};

} // namespace orv
