#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/Colour/ProfileInfo.h"
#include "Common/Settings/CColorMgtOptions.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Options/Pages.h"

#include <QPlainTextEdit>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

using Page = COptionsDlgTemplate;

// A stored profile that the list doesn't have is added to it: it stays until another one is chosen. So is `none`, where
// the usual profile isn't installed: else the list would show one that isn't used.
QWidget* AddProfiles(Page& page, const QString& label, const PageValue<QString>& path,
    std::vector<ColorProfileFile> profiles, const QString& none)
{
    if (path.get().isEmpty() || page.Options().Get<CColorMgtOptions>()->inputProfile.Default().isEmpty())
        profiles.insert(profiles.begin(), {none, {}});
    const auto rowOf = [](const auto& list, const QString& file) {
        return std::ranges::find(list, file, &ColorProfileFile::path) - list.begin();
    };
    if (const QString stored = path.get(); !stored.isEmpty() && rowOf(profiles, stored) == std::ssize(profiles)) {
        const QString description = GetColorProfileDescription(stored);
        profiles.push_back(
            {description.isEmpty() ? Str(222000, "%1 (missing)").arg(QFileInfo(stored).fileName()) : description,
                stored});
    }
    QStringList names;
    for (const ColorProfileFile& profile : profiles)
        names << profile.description;
    const PageValue<int> row{[=] { return int(rowOf(profiles, path.get()) % std::ssize(profiles)); },
        [=](int chosen) { path.set(profiles[size_t(chosen)].path); }};
    QWidget* list = page.AddChoice(label, row, Page::Numbered(names));
    page.Show([=, shown = QString()]() mutable {
        if (std::exchange(shown, path.get()) != shown)
            list->setToolTip(FormatProfileInfo(shown));
    });
    return list;
}

void ShowProfileInfoList(QWidget* owner, const std::vector<ColorProfileFile>& profiles)
{
    constexpr QSize size(620, 420);
    QStringList texts;
    for (const ColorProfileFile& profile : profiles)
        texts << FormatProfileInfo(profile.path);
    CMirellDialog dialog(owner, Str(222001, "Colour profiles"), size.width());
    auto* view = new QPlainTextEdit(texts.join(u"\n\n"_s));
    view->setReadOnly(true);
    view->setTabChangesFocus(true);
    view->setMinimumHeight(size.height());
    dialog.Body()->addWidget(view);
    QPushButton* close = PushButton(Str(222002, "Close"), ButtonKind::Default);
    QObject::connect(close, &QPushButton::clicked, &dialog, &QDialog::accept);
    dialog.SetButtons({nullptr, close});
    dialog.exec();
}

void FillColourManagement(Page& page)
{
    const std::vector<ColorProfileFile> profiles = EnumerateColorProfiles();
    const auto isOn = page.Bind(&CColorMgtOptions::enabled), proofs = page.Bind(&CColorMgtOptions::proofEnabled);
    page.AddCheck(Str(222003, "Show colours as their profiles say"), isOn);
    page.EnabledBy(
        page.AddCheck(Str(222004, "In thumbnails and the preview too"), page.Bind(&CColorMgtOptions::previewEnabled)),
        isOn);
    page.EnabledBy(AddProfiles(page, Str(222005, "Pictures without a profile"),
                       page.Bind(&CColorMgtOptions::inputProfile), profiles, u"sRGB"_s),
        isOn);

    page.AddHeading(Str(222006, "Soft proofing"));
    const auto isProofing = [=] { return isOn.get() && proofs.get(); };
    page.EnabledBy(page.AddCheck(Str(222007, "Show pictures as another device would"), proofs), isOn);
    page.EnabledIf(AddProfiles(page, Str(905, "Device"), page.Bind(&CColorMgtOptions::proofProfile), profiles,
                       Str(222323, "None chosen")),
        isProofing);
    page.EnabledIf(page.AddChoice(Str(907, "Rendering intent"), page.Bind(&CColorMgtOptions::proofIntent),
                       Page::Numbered({Str(892, "Perceptual"), Str(893, "Relative colorimetric"),
                           Str(894, "Saturation"), Str(895, "Absolute colorimetric")})),
        isProofing);
    page.AddButton(
        Str(222008, "What the profiles hold…"), [=, &page] { ShowProfileInfoList(page.window(), profiles); });
}

} // namespace

void AddColourPage()
{
    AddOptionsPage(OptionsPage::ColourManagement, FillColourManagement);
}
