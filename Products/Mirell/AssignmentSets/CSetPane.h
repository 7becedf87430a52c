// CSetPane: one button for each keyword or category of a set. A click gives it to the selected pictures, or takes it
// away when all of them have it. What only some have stands in italics.
#pragma once

#include "Common/Catalog/Records/TreeRecords.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/Observable.h"
#include "Products/Mirell/AssignmentSets/SetKind.h"

#include <QTimer>
#include <QWidget>

class IBrowser;
class IPresetStore;
class QComboBox;
class QGridLayout;
class QPushButton;

class CSetPane
    : public QWidget
    , private orv::Observer {
public:
    CSetPane(IBrowser& browser, const SetKind& kind);
    ~CSetPane() override;

private:
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void FillChoice();
    void ShowSet();
    void Edit(const QString& name);
    void Toggle(const QString& name);
    void ReadStates();
    void ShowStates(const std::map<QString, LinkStatus>& states); // by path, folded

    IBrowser& m_browser;
    const SetKind m_kind;
    const std::unique_ptr<IPresetStore> m_store;
    std::unique_ptr<AssignmentSet> m_set;
    QComboBox* m_choice;
    QWidget* m_empty;
    QGridLayout* m_grid;
    std::vector<std::pair<QPushButton*, QString>> m_buttons; // and what they give
    QTimer m_selectionSettles;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
