// CLocalHeaderBar: the strip between the online folders and those of this computer: it folds the lower half away, and
// has the ways from one to the other.
#pragma once

#include <QWidget>

class CommandActions;
class QSplitter;
class QToolButton;

class CLocalHeaderBar : public QWidget {
    Q_OBJECT

public:
    // `local` is a part of the splitter, and stands right below this bar.
    CLocalHeaderBar(CommandActions& actions, QSplitter& splitter, QWidget& local);

    [[nodiscard]] bool IsExpanded() const;
    void SetExpanded(bool expanded); // as high as it was

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    QSplitter& m_splitter;
    QWidget& m_local;
    QToolButton* m_fold;
    QList<int> m_sizes; // before it was folded
};
