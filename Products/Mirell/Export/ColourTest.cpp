#include "Products/Mirell/Export/ColourTest.h"

#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/Settings/CColorMgtOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Export/CExport.h"
#include "Products/Mirell/Shell/IBrowser.h"

using namespace Qt::StringLiterals;
using namespace orv;

std::vector<CExportSettings> BuildColorManagementTestSettings()
{
    const QStringList intents{u"Perceptual"_s, u"Relative Colormetric"_s, u"Saturation"_s, u"Absolute Colormetric"_s};
    std::vector<CExportSettings> all;
    for (const ColorProfileFile& profile : EnumerateColorProfiles()) {
        if (IsPrinterProfile(profile.path))
            continue;
        QString name; // to be taken as it stands
        for (const QChar c : profile.description)
            name += QString(u'\\') + (c == u'/' ? QChar(u'-') : c);
        for (int intent = 0; intent < int(intents.size()); ++intent) {
            CExportSettings settings;
            settings.hasSubfolder = settings.convertsColours = settings.renames = true;
            settings.subfolder = u"Export Color Management Test Output"_s;
            settings.profile = profile.path;
            settings.renderingIntent = intent;
            settings.nameTemplate = u"*_%1_%2_LITTLECMSCMM"_s.arg(name, intents[intent]);
            all.push_back(settings);
        }
    }
    return all;
}

void TestColourProfiles(const BatchCall& call)
{
    QWidget* const owner = call.browser.GetFrameWnd();
    if (MirellMessageBox(owner,
            Str(133107,
                "Save the pictures once for each colour profile and rendering intent?\nThe copies go into a "
                "subfolder."),
            MessageButtons::OkCancel, MessageIcon::Question, {.action = Str(133085, "Export")})
        != MessageAnswer::Ok)
        return;
    CExport job(call.pictures, BuildColorManagementTestSettings());
    job.SetInputProfile(call.browser.GetOptions()->Get<CColorMgtOptions>()->GetInputProfile());
    call.changes = job.PerformExport(owner, *call.browser.GetDataManager());
}
