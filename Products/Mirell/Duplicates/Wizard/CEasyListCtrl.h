// CEasyListCtrl: a list of files and folders to search, with the buttons that fill it.
#pragma once

#include "Products/Mirell/Duplicates/Engine/CDFinder.h"

#include <QWidget>

class QCheckBox;
class QLabel;
class QListWidget;
class QPushButton;

class CEasyListCtrl : public QWidget {
    Q_OBJECT

public:
    explicit CEasyListCtrl(const QString& name);

    void SetName(const QString& name);
    void SetItems(const FinderItems& items);
    [[nodiscard]] FinderItems GetItems() const;
    bool Remove(const FinderItems& items); // false: there was none of them

    void SetRecursive(bool isRecursive);
    [[nodiscard]] bool IsRecursive() const;

Q_SIGNALS:
    void Added(); // by the person

private:
    void AddFiles();
    void AddFolder();
    void Change();
    void Append(const FinderItems& items); // each once
    void UpdateButtons();

    QLabel* m_name;
    QListWidget* m_list;
    QCheckBox* m_isRecursive;
    QPushButton *m_change, *m_remove;
};
