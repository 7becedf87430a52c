// The questions that are asked about actions. What they change is written on a worker, while a window waits.
#pragma once

#include "Products/Mirell/Actions/CActionScriptManager.h"

class QWidget;

// Names are checked before anything is done; nothing when it was cancelled.
struct NamedAction {
    QString name, category;
};
enum class AfterRecording { Save, Discard, GoOn };
[[nodiscard]] AfterRecording AskForRecordedAction(
    QWidget* owner, CActionScriptManager& actions, const QString& category, NamedAction& answer);

// Each does all of it, and tells what went wrong. False: nothing has changed.
bool RenameAction(QWidget* owner, CActionScriptManager& actions, const Action& action);
bool DeleteAction(QWidget* owner, CActionScriptManager& actions, const Action& action);
bool ChangeCategoryOf(QWidget* owner, CActionScriptManager& actions, const Action* action);
QString AddActionCategory(QWidget* owner, CActionScriptManager& actions); // its name, or empty
bool DeleteActionCategory(QWidget* owner, CActionScriptManager& actions, const QString& category);
ActionPtr SaveRecordedAction(
    QWidget* owner, CActionScriptManager& actions, const NamedAction& named, const orv::ActionSteps& steps);

void ImportActions(QWidget* owner, CActionScriptManager& actions);
void ExportActions(QWidget* owner, CActionScriptManager& actions);
bool MoveActionsFolder(QWidget* owner, CActionScriptManager& actions, const QString& folder);

void EditActionOptions(QWidget* owner, const QString& actionName);
