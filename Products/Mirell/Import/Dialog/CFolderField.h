// CFolderField: a folder, with those that were chosen last.
#pragma once

#include <QWidget>

class QComboBox;

class CFolderField : public QWidget {
    Q_OBJECT

public:
    // `history`: the value of the settings that keeps them. `tip`: of the button that looks for another one.
    CFolderField(const QString& history, const QString& name, const QString& tip);

    void Set(const QString& path);
    [[nodiscard]] QString Get() const;
    void Browse(); // empty before and after: the person doesn't want to

Q_SIGNALS:
    void Edited(); // by the person

private:
    void NameEntries();

    const QString m_history;
    QComboBox* m_list;
};
