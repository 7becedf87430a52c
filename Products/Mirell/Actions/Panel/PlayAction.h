// Playing an action where people work: on files, and on the picture that is open in Edit.
#pragma once

#include "Products/Mirell/Actions/CActionScriptManager.h"

class CDirRefTable;
class CEditHost;
class IBrowser;
class QMenu;

// With progress, and a list of what went wrong. The files go where the action's options say; the answer has them.
QStringList PlayOnFiles(IBrowser& browser, const CDirRefTable& pictures, const ActionPtr& action);

// One step of the history, or none.
void PlayInEdit(CEditHost& edit, const ActionPtr& action);

// A sub-menu for each category. It is filled anew each time; other entries stay before these.
void FillActionsMenu(
    QMenu& menu, QWidget* owner, bool canPlay, const std::function<void(const ActionPtr& action)>& play);
