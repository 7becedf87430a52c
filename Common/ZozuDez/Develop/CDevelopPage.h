// CDevelopPage: Develop's panel: four tabs of groups, and below them Reset, Cancel and Save.
#pragma once

#include "Common/ZozuDez/Develop/DevelopGroupTable.h"

#include <QWidget>

class QAbstractButton;
class QHBoxLayout;
class QStackedWidget;
class QTabBar;

namespace orv {

class CDevelopGroup;
class CDevelopPreview;

class CDevelopPage final : public QWidget {
    Q_OBJECT

public:
    explicit CDevelopPage(CDevelopPreview& preview, QWidget* parent = nullptr);

    [[nodiscard]] DevelopTab GetTab() const;
    void SelectTab(DevelopTab tab);
    void UnfoldGroups(bool open); // of the tab that is seen

    // For keys: the groups are counted from 0, as they stand in the tab. Buttons are meant by their object name, and
    // only while they can be clicked.
    void OpenGroup(int index);
    void SwitchGroup(int index);
    [[nodiscard]] QAbstractButton* FindButton(const QString& name) const;

Q_SIGNALS:
    void SaveClicked();
    void CancelClicked();

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    [[nodiscard]] QLayout* MakeMenus();
    [[nodiscard]] QLayout* MakeButtons();
    void ShowTab();
    void MarkTabs();
    [[nodiscard]] CDevelopGroup* GetGroup(int index) const;
    void AddFetchButton(CDevelopGroup& group, const DevelopGroupInfo& info);

    CDevelopPreview& m_preview;
    QHBoxLayout* const m_pFetchButtons;
    QTabBar* const m_pTabs;
    QStackedWidget* const m_pColumns; // each is filled when it is first seen
};

} // namespace orv
