// CPropertyList: names and values under headers that fold, to be read and copied.
#pragma once

#include <QTreeWidget>

#include <vector>

namespace mirell {

class CPropertyList : public QTreeWidget {
    Q_OBJECT

public:
    struct Row {
        QString name, value;
    };
    struct Group {
        QString title;
        std::vector<Row> rows;
    };

    explicit CPropertyList(QWidget* parent = nullptr);

    void Show(const std::vector<Group>& groups); // those that were folded stay so
    // Their titles, also of groups that aren't shown now: for whoever keeps them until the next start.
    [[nodiscard]] const QStringList& GetFolded() const { return m_folded; }
    void SetFolded(const QStringList& titles) { m_folded = titles; } // before the first Show

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void CopyValue() const;
    void CopyAll() const;
    void SetAllOpen(bool isOpen);

    QStringList m_folded;
};

} // namespace mirell
