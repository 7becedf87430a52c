// CEditModeGroupContainerCtrl: a long panel of groups that fold. It remembers which are open.
#pragma once

#include <QKeyEvent>
#include <QScrollArea>

#include <vector>

class CPropsGroup;
class QToolButton;
class QVBoxLayout;

namespace orv {

class CEditModeGroupContainerCtrl : public QScrollArea {
    Q_OBJECT

public:
    // `listName`: under which the settings know it.
    explicit CEditModeGroupContainerCtrl(const QString& listName, QWidget* parent = nullptr);

    // Below the others. The second is for a group of a class of its own.
    CPropsGroup* AddGroup(const QString& title, bool startsOpen = true);
    void AddGroup(CPropsGroup* group, bool startsOpen = true);
    [[nodiscard]] const std::vector<CPropsGroup*>& GetGroups() const { return m_groups; }

    // A group of things to click, in two columns; long names follow, each on a line of its own.
    struct Item {
        int id = 0;
        QString icon, text;
    };
    CPropsGroup* AddItems(const QString& title, std::vector<Item> items);
    void EnableItem(int id, bool enabled);
    void ShowIcons(bool show);

Q_SIGNALS:
    void ItemClicked(int id);
    void ItemHovered(int id); // 0: none any more

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override { event->ignore(); } // Page Up and Page Down go to other pictures

private:
    const QString m_listName;
    QVBoxLayout* m_pColumn;
    std::vector<CPropsGroup*> m_groups;
    std::vector<std::pair<int, QToolButton*>> m_items;
};

} // namespace orv
