// CActionsCtrl: the actions of a category, beside a preview or the steps of the chosen one, and all that is done with
// them. Edit and View have it as a pane, Manage as a window.
#pragma once

#include "Common/PImage/Colour/CColorManager.h"
#include "Common/Threads/CThreadStore.h"
#include "Products/Mirell/Actions/CActionScriptManager.h"
#include "Products/Mirell/Actions/Panel/ActionPreviews.h"

#include <QTimer>
#include <QWidget>

class CActionPreviewView;
class CActionsThumbnailView;
class QBoxLayout;
class QComboBox;
class QListWidget;
class QPushButton;
class QStackedWidget;
class QToolButton;

// What the window that has it knows and does.
struct ActionsHost {
    using Load = std::function<ActionSourcePtr(QSize box, const orv::Progress& progress)>; // on a worker

    std::function<Load()> findPicture; // that actions would be played on; empty when there is none
    std::function<void(const ActionPtr& action)> play;
    std::function<bool()> canPlay;
    std::shared_ptr<orv::CMultiMonitorColorManager> colours;
    std::function<void()> close = {}; // of a window
};

class CActionsCtrl final : public QWidget {
    Q_OBJECT

public:
    CActionsCtrl(CActionScriptManager& actions, ActionsHost host, QWidget* parent = nullptr);
    ~CActionsCtrl() override;

    void OnPictureChanged(); // another one, or other pixels
    void UpdateButtons();
    void SetRecording(bool isRecording); // meanwhile nothing can be chosen or changed
    [[nodiscard]] const QString& GetShownCategory() const { return m_shownCategory; }
    void ShowCategory(const QString& category);
    void ShowAction(const ActionPtr& action);                             // with its category
    [[nodiscard]] QWidget* GetCommandBar() const { return m_commandBar; } // a window puts it into its own band

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    enum Side { Preview, Steps, Problems };

    QWidget* MakeTopBar();
    QWidget* MakeContent();
    QWidget* MakeCommands();
    void AddCommand(
        QBoxLayout& bar, const QString& icon, const QString& tip, void (CActionsCtrl::*run)(), bool needsAction = true);

    void RefillCategories();
    void RefillActions();
    void OnChosen();
    void LoadPicture();
    void StartPreview();
    void ShowSide();
    void ShowProblems(const QStringList& problems); // each a sentence
    void ShowMenu(QPoint position);

    void Play();
    void Rename();
    void Delete();
    void ChangeCategory();
    void ShowOptions();
    void AddCategory();
    void DeleteCategory();
    void Import();
    void Export();

    CActionScriptManager& m_actions;
    const ActionsHost m_host;

    QComboBox* m_category = nullptr;
    QToolButton *m_deleteCategory = nullptr, *m_showsPreview = nullptr;
    CActionsThumbnailView* m_list = nullptr;
    QStackedWidget* m_side = nullptr;
    CActionPreviewView* m_preview = nullptr;
    QListWidget *m_steps = nullptr, *m_problems = nullptr;
    std::vector<QWidget*> m_commands; // that need an action
    QPushButton* m_play = nullptr;
    QWidget* m_commandBar = nullptr;

    QString m_shownCategory;
    ActionSourcePtr m_source;
    bool m_isStale = true; // the picture isn't the one that was loaded
    bool m_isRecording = false;
    QTimer m_pictureChanged;
    orv::UiPort m_port{this};
    orv::CThreadStore m_loading, m_previewing;
};
