// ISaveDialogs: the windows of saving and of the plug-ins. Programs with windows set them at their start
// (InstallSaveDialogs); without them saving is silent. All are called on the thread of the windows.
#pragma once

#include <QByteArray>
#include <QString>

#include <functional>

class QWidget;

namespace orv {

struct SaveAsParams;

enum class PlugInSettingsResult { Confirmed, Cancelled, RestartNeeded };

class ISaveDialogs {
public:
    // Name, folder, format and the choices, into `params`. `profileName`: empty when the picture has none.
    virtual bool ChooseTarget(SaveAsParams& params, const QString& profileName) = 0;
    virtual bool ConfirmLoss(QWidget* owner, const QString& question) = 0;
    virtual void ShowFailure(QWidget* owner, const QString& text) = 0;

    // Runs the work on another thread and waits; a window shows how far it is when it takes a while. What the work
    // throws is told to the person.
    using Report = std::function<bool(const QString& text, int done, int total)>; // false: stop
    virtual void RunWithProgress(QWidget* owner, const QString& title, const std::function<void(const Report&)>& work)
        = 0;

    // The options of one format by themselves. False when cancelled; the block is as it was then.
    virtual bool ShowEncodeParamsDialog(QWidget* owner, uint32_t format, QByteArray& options) = 0;

    // The list of plug-ins, and how pictures are read.
    virtual PlugInSettingsResult ShowSettings(QWidget* owner) = 0;

protected:
    ~ISaveDialogs() = default;
};

void SetSaveDialogs(ISaveDialogs* dialogs);
[[nodiscard]] ISaveDialogs* GetSaveDialogs(); // null: there are none

} // namespace orv
