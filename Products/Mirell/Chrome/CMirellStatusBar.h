// CMirellStatusBar: the facts about what is shown and chosen, and a few controls. Long work has a
// CMirellStatusBarAnimation there.
#pragma once

#include <QStatusBar>

class QHBoxLayout;
class QLabel;

class CMirellStatusBar : public QStatusBar {
    Q_OBJECT
public:
    explicit CMirellStatusBar(QWidget* parent);

    // The first fact is the one that matters; the others stand behind it more quietly.
    void SetFacts(const QStringList& facts);
    void SetItemIcon(const QString& name); // before the second fact, which names the item; empty: none
    // A sentence that stays for a while, such as what happened at the last start.
    void ShowNotice(const QString& sentence);
    void AddControl(QWidget* control); // at the right end

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    QHBoxLayout* m_factsRow;
    std::vector<QLabel*> m_facts;
    QWidget* m_icon = nullptr;
    bool m_isUnseen = false; // the notice came while another mode was seen
};
