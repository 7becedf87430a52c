// CSearchQuickDlg: the first part of the search pane: words, names of files, and where to look.
#pragma once

#include "Products/Mirell/Search/SavedSearch.h"

#include <QWidget>

class QCheckBox;
class QComboBox;
class QMenu;
class QRadioButton;

class CSearchQuickDlg : public QWidget {
    Q_OBJECT

public:
    explicit CSearchQuickDlg(QWidget* parent);

    void WriteTo(SavedSearch& search) const;
    void ReadFrom(const SavedSearch& search);
    void RememberTexts(); // for the next search

Q_SIGNALS:
    void Changed();
    void SearchWanted();

private:
    QComboBox* AddCombo(int text, const char* history);

    QComboBox* m_words;
    QComboBox* m_fileMask;
    QMenu* m_fields; // what is looked through: the actions' data are SearchText bits
    QCheckBox* m_picturesOnly;
    QRadioButton* m_everywhere;
    QRadioButton* m_limited;
};
