#include "Products/Mirell/View/FirstPicture.h"

#include "Common/Platform/Programs.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/Start/SingleInstance.h"
#include "Products/Mirell/Start/StartRequest.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr auto s_width = "ViewWidth"_L1, s_height = "ViewHeight"_L1;

RegKey SettingsKey()
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath) + u"\\Viewer"_s};
}

} // namespace

FirstPicture::FirstPicture(int argc, char** argv)
{
    s_instance = this;
    const HandedOver commandLine = HandedOver::Own(argc, argv);
    const StartRequest request = ParseCommandLine(commandLine.arguments, commandLine.currentFolder);
    if (request.action != StartRequest::Action::ViewFiles || request.paths.isEmpty() || FindProgram(u"MirellDesk"_s))
        return; // a copy that runs takes the files

    const RegKey settings = SettingsKey();
    PageOrder order;
    order.box = {int(settings.GetDWORD(s_width, 1900)), int(settings.GetDWORD(s_height, 860))};
    COptions options;
    order.useRawPreview = options.Get<CDisplayOptions>()->useRAWEmbeddedPreview;
    order.animate = options.Get<CDisplayOptions>()->useImageAnimation;
    m_path = request.paths.first();
    m_page = DecodeEarly(m_path, order);
}

FirstPicture::~FirstPicture()
{
    s_instance = nullptr;
}

EarlyPage FirstPicture::Take(const QString& path)
{
    if (!s_instance)
        return {};
    EarlyPage page = std::exchange(s_instance->m_page, {});
    return path == s_instance->m_path ? std::move(page) : EarlyPage();
}

void FirstPicture::RememberBox(QSize box)
{
    const RegKey settings = SettingsKey();
    settings.SetDWORD(s_width, uint32_t(box.width()));
    settings.SetDWORD(s_height, uint32_t(box.height()));
}
