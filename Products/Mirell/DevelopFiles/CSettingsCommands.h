// CSettingsCommands: what Manage and View can do with the develop settings of their pictures.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Presets/CORVPreset.h"
#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/DevelopFiles/GiveSettings.h"

class IBrowser;
class QMenu;
struct BatchCall;

class CSettingsCommands final : public CommandTarget {
public:
    using Chosen = std::function<CDirRefTable()>; // the pictures that a command means
    CSettingsCommands(IBrowser& browser, orv::PresetFrame frame, Chosen chosen);

private:
    void Take(int command, std::function<void(const BatchCall&)> run, std::function<bool()> isOffered = {});
    void FillPresets(QMenu& menu);

    IBrowser& m_browser;
    const orv::PresetFrame m_frame;
    const Chosen m_chosen;
};

void GiveDevelopPreset(const BatchCall& call, const orv::CORVPreset& preset);
// Asks which of them, and puts those on the clipboard.
void CopySettingsOf(QWidget* owner, const DirEntryRefCountPtr& picture);
// The batch tools' way to say what was done: changes for the windows, and a log of what went wrong.
void ReportSettingsWork(const BatchCall& call, BatchReport report, const QString& title);
