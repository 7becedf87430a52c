// CMultiValuePickerDialog: people tick the values that the selected pictures have, and look after the field's list.
#pragma once

#include "Common/Metadata/Fields.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

class CDataManager;
class CMetadataHandler;
class QLineEdit;
class QListWidget;
class QListWidgetItem;
class QToolButton;

class CMultiValuePickerDialog : public CMirellDialog {
    Q_OBJECT

public:
    // `partial`: those among `values` that only some of the pictures have.
    CMultiValuePickerDialog(QWidget* owner, CDataManager& dataManager, METADATA_TAG field, const QStringList& values,
        const QStringList& partial);
    ~CMultiValuePickerDialog() override;

    [[nodiscard]] QStringList GetValues() const;
    [[nodiscard]] QStringList GetPartial() const;

    void accept() override;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QListWidgetItem* Add(const QString& text, int64_t id, Qt::CheckState state);
    [[nodiscard]] QListWidgetItem* Find(const QString& text) const;
    [[nodiscard]] QStringList GetWithState(Qt::CheckState state) const;
    [[nodiscard]] std::optional<QString> AskForValue(const QString& title, const QString& present, QString proposal);
    void AddNew();
    void Tick(QListWidgetItem& item);
    // What stands in the field above the list.
    [[nodiscard]] QListWidgetItem* FindTyped() const;
    bool TakeTyped();   // ticks it, and adds it if it's new; false: it can't be a value
    bool SettleTyped(); // before the window closes; false: it stays
    void Rename();
    void Delete();
    // In the catalog, behind the window's back. `usedText` tells why it was refused when files have the value.
    void ChangeCurrent(const std::function<bool(CMetadataHandler&, int64_t id)>& change, const QString& usedText,
        const std::function<void(QListWidgetItem&)>& done);
    void UpdateButtons();

    CDataManager& m_dataManager;
    const METADATA_TAG m_field;
    QLineEdit* m_filter;
    QListWidget* m_list;
    QToolButton *m_rename, *m_delete;
    bool m_isTypedOpen = false; // nothing was ticked, added or refused since something was typed above the list

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
