// CFieldRow: the value of one field in the dialog that sets metadata, with the menu of what else could stand there.
//
// It works on the item itself. While the field takes its value from another one, that one's name stands in its place.
#pragma once

#include "Products/Mirell/BatchTools/Metadata/CBatchSetMetadata.h"

#include <QWidget>

class CDBDateTimeCtrl;
class CMetadataFieldDefn;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QMenu;
class QStackedWidget;
class QToolButton;

class CFieldRow : public QWidget {
    Q_OBJECT

public:
    using CItem = CBatchSetMetadata::CItem;
    CFieldRow(CItem& item, const CMetadataFieldDefn& definition);

    [[nodiscard]] const CItem& GetItem() const { return m_item; }
    void SetCatalogValues(const QStringList& values) { m_catalogValues = values; } // to choose from, of lists
    void ShowItem();                                                               // after it was changed from outside

Q_SIGNALS:
    void Changed();
    void Focused();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget* MakeText();
    QWidget* MakeChoice(const CMetadataFieldDefn& definition);
    QWidget* MakeDate();
    void ShowMenu();
    void FillTextMenu(QMenu& menu);
    void FillSourceMenu(QMenu& menu);
    void SetSource(METADATA_TAG source);

    CItem& m_item;
    QStringList m_catalogValues;
    QStackedWidget* m_states; // the own value, or the name of the field that it comes from
    QLineEdit* m_text = nullptr;
    QComboBox* m_choice = nullptr;
    QCheckBox* m_isDated = nullptr;
    CDBDateTimeCtrl* m_date = nullptr;
    QLineEdit* m_source = nullptr;
    QToolButton* m_more;
};
