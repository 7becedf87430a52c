#include "Common/UIControls/SaveAs/SaveDialogs.h"

#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/ISaveDialogs.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/UIControls/SaveAs/CEncodeOptionsForm.h"
#include "Common/UIControls/SaveAs/CPlugInSettingsDialog.h"
#include "Common/UIControls/SaveAs/CSaveAsDialog.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QVBoxLayout>

using namespace orv;

namespace {

class CSaveDialogs final : public ISaveDialogs {
public:
    bool ChooseTarget(SaveAsParams& params, const QString& profileName) override
    {
        if (CollectEncoderFormats().empty()) {
            ShowFailure(params.owner, Str(123438, "Pictures can't be saved, because"));
            return false;
        }
        return CSaveAsDialog(params, profileName).exec() == QDialog::Accepted;
    }

    bool ConfirmLoss(QWidget* owner, const QString& question) override
    {
        return MirellMessageBox(owner, question, MessageButtons::OkCancel, MessageIcon::Warning,
                   {.action = Str(21013, "Save"), .title = Str(3412, "Save picture as")})
            == MessageAnswer::Ok;
    }

    void ShowFailure(QWidget* owner, const QString& text) override
    {
        MirellMessageBox(owner, text, MessageButtons::Ok, MessageIcon::Warning, {.title = Str(3410, "Save picture")});
    }

    void RunWithProgress(QWidget* owner, const QString& title, const std::function<void(const Report&)>& work) override
    {
        const auto run = [&work](MP_Callbacks& window) {
            QString shownText;
            int shownPercent = -1;
            work([&](const QString& text, int done, int total) {
                if (!text.isEmpty() && text != shownText)
                    window.SetText(shownText = text);
                if (const int percent = int(100LL * done / std::max(total, 1)); percent > shownPercent)
                    window.SetPos(shownPercent = percent, 100);
                return !window.IsCancelled();
            });
            return true;
        };
        CMirellMarqueeProgressDialog::Run(owner, {.title = title, .text = title, .work = run, .letsType = true});
    }

    bool ShowEncodeParamsDialog(QWidget* owner, uint32_t format, QByteArray& options) override
    {
        const PlugInFormat* described = PlugInManager::GetInstance().FindSaveFormat(format);
        if (!described || !(described->flags & ORV_F_HAS_OPTIONS))
            return false;
        CMirellDialog dialog(owner, Str(123419, "%1 options").arg(described->name), 420);
        auto* form = new CEncodeOptionsForm(format, options);
        dialog.Body()->addWidget(form);
        dialog.SetAction(Str(123420, "Apply"));
        if (dialog.exec() != QDialog::Accepted)
            return false;
        options = form->GetOptions();
        return true;
    }

    PlugInSettingsResult ShowSettings(QWidget* owner) override
    {
        CPlugInSettingsDialog dialog(owner);
        if (dialog.exec() != QDialog::Accepted)
            return PlugInSettingsResult::Cancelled;
        return dialog.Store() ? PlugInSettingsResult::RestartNeeded : PlugInSettingsResult::Confirmed;
    }
};

} // namespace

void InstallSaveDialogs()
{
    static CSaveDialogs dialogs;
    SetSaveDialogs(&dialogs);
}
