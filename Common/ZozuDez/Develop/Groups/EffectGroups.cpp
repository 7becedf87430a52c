// What is laid over the finished picture, and the colour space that it ends in.
#include "Common/PImage/Colour/RecentLUTs.h"
#include "Common/PImage/Effects/Colour/CPhotoEffectResourceSource.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/BlendModeChoice.h"
#include "Common/UIControls/Presets/CManageLUTsDlg.h"
#include "Common/UIControls/Presets/LUTFileDialogs.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"

#include <QComboBox>
#include <QDateTime>
#include <QMenu>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using P = CDevelopParams;
using Style = CDevelopCrossProcessParams;

void AddBlending(CDevelopGroup& group, const DevelopNumber& opacity, const DevelopNumber& mode)
{
    group.AddSlider({Str(150095, "Opacity"), opacity});
    QComboBox* modes = MakeBlendModeChoice();
    modes->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    group.AddRow(Str(150096, "Blending"), {group.Bind(modes, Str(150096, "Blending"), mode)});
}

QWidget* MakeColour(CDevelopGroup& group, const QString& name, ColorRef Style::*field)
{
    auto* button = new CMirellColorButton(name, Qt::black);
    group.Show([=](const P& p) { button->SetColor(ToQColor(p.Style.*field)); });
    QObject::connect(button, &CMirellColorButton::ColorChanged, &group,
        [=, &group](const QColor& colour) { group.Change([&](P& p) { p.Style.*field = ToColorRef(colour); }); });
    QObject::connect(button, &CMirellColorButton::EditEnded, &group, [=, &group] { group.Commit(name); });
    return button;
}

// Its controls are there while it is ticked.
void AddOverlay(
    CDevelopGroup& group, const QString& name, Style::Overlay Style::*overlay, const std::function<void()>& addOwn)
{
    group.AddRow(
        {}, {group.MakeCheck(name, [=](auto& p) -> decltype(auto) { return ((p.Style.*overlay).Enable); }), nullptr});
    group.BeginPart([=](const P& p) { return (p.Style.*overlay).Enable; });
    addOwn();
    AddBlending(
        group, [=](auto& p) -> decltype(auto) { return ((p.Style.*overlay).Opacity); },
        [=](auto& p) -> decltype(auto) { return ((p.Style.*overlay).BlendMode); });
    group.BeginPart();
}

void ForgetTable(const QString& path)
{
    RecentLUTList list = ReadRecentLUTs();
    std::erase_if(list.entries, [&](const RecentLUTInfo& entry) { return entry.filename == path; });
    list.selected = -1;
    WriteRecentLUTs(list);
}

// The settings keep the whole table, so that the picture doesn't need its file.
void UseTable(CDevelopGroup& group, const QString& path)
{
    bool isToForget = false;
    const std::shared_ptr<const ColorLUT> read = LoadLUTFile(&group, path, &isToForget);
    if (isToForget)
        ForgetTable(path);
    if (!read)
        return;
    const auto table = std::make_shared<ColorLUT>(*read);
    table->title = ReplaceFileExtension(GetFileNamePart(path), {});
    AddRecentLUT({table->title, path, QDateTime::currentSecsSinceEpoch()});
    group.Change([&](P& p) { p.LUT.Table = table; }, table->title);
}

void FillTableMenu(CDevelopGroup& group, QMenu& menu)
{
    const std::vector<RecentLUTInfo> recent = ReadRecentLUTs().entries;
    const auto label = [](const RecentLUTInfo& entry) { return QString(entry.label).replace(u'&', u"&&"_s); };
    for (const RecentLUTInfo& entry : recent)
        menu.addAction(label(entry), [&group, entry] { UseTable(group, entry.filename); });
    menu.addSeparator();
    menu.addAction(Str(150097, "Open a table…"), [&group] {
        const QString path = BrowseForFile(&group,
            {.title = Str(150098, "Open a table"),
                .kinds = Str(45152, "All LUT files") + u" (*.cube *.3dl *.CUBE *.3DL)"_s,
                .folder = FindLUTFolder()});
        if (!path.isEmpty())
            UseTable(group, path);
    });
    menu.addAction(Str(143258, "Remove from the list…"), [&group] { CManageLUTsDlg::Run(&group); })
        ->setEnabled(!recent.empty());
}

} // namespace

void FillEffects(CDevelopGroup& group)
{
    group.AddSlider({Str(150100, "Cross process"), {DEVELOP_FIELD(Style.CrossProcessStrength), 0.01}});
    AddOverlay(group, Str(150101, "Photo effect"), &Style::PhotoEffectOverlay, [&] {
        QComboBox* looks = MakeChoice();
        for (int index = 0; index < CPhotoEffectResourceSource::Count; ++index)
            looks->addItem(CPhotoEffectResourceSource::GetEntry(index).displayName);
        group.AddRow(Str(150102, "Look"), {group.Bind(looks, Str(150102, "Look"), DEVELOP_FIELD(Style.PhotoEffect))});
    });
    AddOverlay(group, Str(150103, "Add colour"), &Style::AddColor, [&] {
        group.AddRow(
            Str(150060, "Colour"), {MakeColour(group, Str(150104, "Added colour"), &Style::AddColorColor), nullptr});
    });
    AddOverlay(group, Str(150105, "Gradient map"), &Style::GradientMap, [&] {
        group.AddRow(Str(150049, "Shadows"),
            {MakeColour(group, Str(150106, "Dark colour"), &Style::GradientMapColorDark), nullptr});
        group.AddRow(Str(150051, "Highlights"),
            {MakeColour(group, Str(150107, "Light colour"), &Style::GradientMapColorLight), nullptr});
    });
    const auto hasGrain = [](const P& p) { return p.Style.GrainAmount != 0; };
    group.AddSliders({
        {Str(150108, "Grain"), DEVELOP_FIELD(Style.GrainAmount)},
        {Str(150109, "Grain edge"), DEVELOP_FIELD(Style.GrainSharpness), 0, 100, hasGrain},
        {Str(150110, "Grain size"), DEVELOP_FIELD(Style.GrainSize), 1, 100, hasGrain},
    });
}

void FillColourTable(CDevelopGroup& group)
{
    QPushButton* table = PushButton({});
    table->setAccessibleName(Str(150111, "Table"));
    table->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    QObject::connect(table, &QPushButton::clicked, &group, [&group, table] {
        QMenu menu(table);
        FillTableMenu(group, menu);
        menu.exec(table->mapToGlobal(QPoint(0, table->height())));
    });
    group.Show([table](const P& p) {
        table->setText(!p.LUT.Table || !p.LUT.Table->IsValid() ? Str(150112, "Choose…")
                : p.LUT.Table->title.isEmpty()                 ? Str(150113, "Without a name")
                                                               : QString(p.LUT.Table->title).replace(u'&', u"&&"_s));
    });
    group.AddRow(Str(150111, "Table"), {table});
    group.BeginPart([](const P& p) { return p.LUT.Table && p.LUT.Table->IsValid(); });
    AddBlending(group, DEVELOP_FIELD(LUT.Opacity), DEVELOP_FIELD(LUT.BlendMode));
}

void FillOutputSpace(CDevelopGroup& group)
{
    const QStringList files{
        u"sRGB Color Space Profile.icm"_s, u"AdobeRGB1998.icc"_s, u"ColorMatchRGB.icc"_s, u"ZezPhoto.icm"_s};
    const DevelopNumber index{
        [=](const P& p) {
            return p.ColorProfile.Active ? std::max<double>(files.indexOf(p.ColorProfile.ProfileName), 0) : 0;
        },
        [=](P& p, double chosen) {
            p.ColorProfile.Active = true;
            p.ColorProfile.ProfileName = files[int(chosen)];
        }};
    QComboBox* spaces = MakeChoice({u"sRGB"_s, u"Adobe RGB (1998)"_s, u"ColorMatch RGB"_s, u"ZezPhoto"_s});
    group.AddRow(Str(150114, "Space"), {group.Bind(spaces, Str(150114, "Space"), index)});
    group.AddRow({}, {nullptr, group.MakeButton(Str(150115, "Use for new pictures"), [=, &group] {
                          GetDevelopKey().SetString(DefaultOutputSpaceValue, files[spaces->currentIndex()]);
                          group.Session().ReloadDefaults();
                          group.Preview().ShowMessage(
                              Str(150116, "RAW files start in %1 now").arg(spaces->currentText()));
                      })});
}

} // namespace orv
