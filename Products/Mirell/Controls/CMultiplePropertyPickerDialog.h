// CMultiplePropertyPickerDialog: people choose metadata fields: for rules of searches and collections, for columns, for
// texts that a template puts together.
//
//     CMultiplePropertyPickerDialog picker(this, Str(1338), CanBeSearched);
//     if (picker.exec() == QDialog::Accepted)
//         for (const METADATA_TAG field : picker.GetFields()) ...
#pragma once

#include "Common/Catalog/Model/MetadataFieldTree.h"
#include "Common/ThemeLib/CMirellDialog.h"

class QHBoxLayout;
class QLineEdit;
class QTreeWidget;
class QTreeWidgetItem;

class CMultiplePropertyPickerDialog : public CMirellDialog {
    Q_OBJECT

public:
    using Offers = MetadataFieldTree::Offers;
    CMultiplePropertyPickerDialog(QWidget* owner, const QString& title, const Offers& offers);

    [[nodiscard]] std::vector<METADATA_TAG> GetFields() const; // in the order of the tree
    void SetFields(const std::vector<METADATA_TAG>& fields);   // chosen from the start

protected:
    void AddBeside(QLayout* column);
    virtual void OnFieldsChanged();
    [[nodiscard]] QPushButton& GetActionButton() const { return *m_action; }

    void keyPressEvent(QKeyEvent* event) override;

private:
    void Fill(QTreeWidgetItem& item, const MetadataFieldTree::MetadataFieldTreeNode& group);
    void Filter(const QString& text);
    template<class Visit>
    void ForEachField(Visit visit) const;

    QHBoxLayout* m_columns;

protected:
    QLineEdit* m_filter;
    const MetadataFieldTree m_fields;
    QTreeWidget* m_tree;
    QPushButton* m_action;
};
