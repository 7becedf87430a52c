// CSearchQuickDlg: the first part of the search pane: words, names of files, and where to look.
#pragma once

#include "Products/Mirell/SearchRules/SavedSearch.h"

#include <QWidget>

class CChoiceWindowBtn;
class QCheckBox;
class QComboBox;

class CSearchQuickDlg : public QWidget {
    Q_OBJECT

public:
    explicit CSearchQuickDlg(QWidget* parent);

    void WriteTo(SavedSearch& search) const;
    void ReadFrom(const SavedSearch& search);
    void SetLimited(bool isLimited);
    void RememberTexts(); // for the next search

Q_SIGNALS:
    void ScopeChanged();

private:
    QComboBox* m_words;
    QComboBox* m_match; // the data of its items are SearchText bits
    CChoiceWindowBtn* m_lookIn;
    QComboBox* m_fileMask;
    QComboBox* m_scope;
    QCheckBox* m_picturesOnly;
};
