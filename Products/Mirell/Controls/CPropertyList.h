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

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void CopyValue() const;
    void CopyAll() const;
};

} // namespace mirell
