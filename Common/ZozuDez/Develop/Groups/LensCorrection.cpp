// Lens correction: by hand, and by the profile of a lens, which can be remembered for all its pictures.
#include "Common/PImage/Develop/Lenses/CXMLLensMappingSettings.h"
#include "Common/PImage/Develop/Lenses/LensDatabase.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/CLensMapManagementDlg.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"

#include <QLabel>
#include <QMenu>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using P = CDevelopParams;
using Profile = AutoLensCorrectionParams;

// The database and the person's list are files.
void WaitForLenses(QWidget* owner, const std::function<void()>& work)
{
    CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(150174, "Lens correction"),
            .text = Str(150244, "Looking for the lens…"),
            .work = [&](auto&) { return work(), true; },
            .canCancel = false});
}

void ChangeProfile(
    CDevelopGroup& group, const QString& what, const std::function<void(CDevelopLensDistortionParams&)>& edit)
{
    const CDIBPtr picture = group.Session().GetPicture().source;
    CDevelopLensDistortionParams lens = group.Params().LensDistortion;
    lens.Active = true;
    WaitForLenses(&group, [&] { edit(lens); });
    if (picture == group.Session().GetPicture().source)
        group.Change([&](P& p) { p.LensDistortion = lens; }, what);
}

// Its menu is read from the database when it is opened.
void AddNameRow(CDevelopGroup& group, const QString& caption, QString Profile::*name,
    std::function<QStringList(const Profile&)> list)
{
    QPushButton* button = PushButton({});
    button->setAccessibleName(caption);
    button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    group.Show([=](const P& p) {
        const QString text = p.LensDistortion.Auto.*name;
        button->setToolTip(text);
        button->setText(text.isEmpty()
                ? Str(150112, "Choose…")
                : button->fontMetrics().elidedText(text, Qt::ElideLeft, 190).replace(u'&', u"&&"_s));
    });
    QObject::connect(button, &QPushButton::clicked, &group, [=, &group] {
        QStringList names;
        WaitForLenses(&group, [&, profile = group.Params().LensDistortion.Auto] { names = list(profile); });
        QMenu menu(button);
        for (const QString& item : names)
            menu.addAction(QString(item).replace(u'&', u"&&"_s))->setData(item);
        if (names.isEmpty())
            menu.addAction(Str(150245, "None are known"))->setEnabled(false);
        if (const QAction* chosen = menu.exec(button->mapToGlobal(QPoint(0, button->height()))))
            ChangeProfile(group, caption, [name, text = chosen->data().toString()](CDevelopLensDistortionParams& lens) {
                lens.Auto.*name = text;
                LookUpLensProfile(lens.Auto);
            });
    });
    group.AddRow(caption, {button});
}

void ChangeMappings(QWidget* owner, const std::function<Result<>(CXMLLensMappingSettings&)>& change)
{
    Result<> done;
    WaitForLenses(owner, [&] { done = change(CXMLLensMappingSettings::GetInstance()); });
    if (!done)
        MirellMessageBox(owner, Str(150246, "The list of lenses couldn't be saved. It stays as it was."),
            MessageButtons::Ok, MessageIcon::Error);
}

void ManageMappings(CDevelopGroup& group)
{
    std::vector<LensProfileMapping> known;
    WaitForLenses(&group, [&] { known = CXMLLensMappingSettings::GetInstance().GetAllMappings(); });
    CLensMapManagementDlg dialog(&group, known);
    if (dialog.exec() != QDialog::Accepted)
        return;
    ChangeMappings(&group, [&](CXMLLensMappingSettings& mappings) {
        Result<> done;
        for (const LensProfileMapping& removed : dialog.GetRemoved())
            if (done)
                done = mappings.RemoveMapping(removed.key);
        for (const LensProfileMapping& changed : dialog.GetChanged())
            if (done)
                done = mappings.AddMapping(changed);
        return done;
    });
}

void ShowRememberMenu(CDevelopGroup& group, QPoint at)
{
    const Profile profile = group.Params().LensDistortion.Auto;
    const LensProfileMapping::Key key = LensProfileMapping::Key::Of(group.Session().GetPicture().shot);
    std::optional<LensProfileMapping> known; // which another choice replaces
    WaitForLenses(&group, [&] { known = CXMLLensMappingSettings::GetInstance().GetMapping(key); });
    QMenu menu(&group);
    if (known)
        menu.addAction(Str(150269, "Remembered now: %1").arg(known->lensDisplay).replace(u'&', u"&&"_s))
            ->setEnabled(false);
    for (const bool always : {false, true})
        menu.addAction(always ? Str(150247, "Always correct this camera and lens so")
                              : Str(150248, "Offer this profile for this camera and lens"),
                [=, &group] {
                    ChangeMappings(&group, [&](CXMLLensMappingSettings& mappings) {
                        return mappings.AddMapping({key, profile.m_cameraMaker, profile.m_cameraModel,
                            profile.m_lensModel, profile.m_lensModel, profile.m_doTCA, always});
                    });
                })
            ->setEnabled(!key.model.isEmpty() && profile.m_distortionModel != Profile::DistortionModel::None);
    menu.addSeparator();
    menu.addAction(Str(301105, "Remembered lenses…"), [&group] { ManageMappings(group); });
    menu.exec(at);
}

} // namespace

void FillLensCorrection(CDevelopGroup& group)
{
    group.AddSlider({Str(150090, "Distortion"), DEVELOP_FIELD(LensDistortion.Correction), -100});
    const DevelopNumber usesProfile{[](const P& p) { return p.LensDistortion.IsAutoCorrectionEnabled; },
        [&session = group.Session()](P& p, double isOn) {
            p.LensDistortion.IsAutoCorrectionEnabled = isOn != 0;
            if (p.LensDistortion.Auto.m_lensModel.isEmpty())
                p.LensDistortion.Auto = session.GetPicture().lens;
        }};
    group.AddRow({}, {group.MakeCheck(Str(150250, "Use the profile of the lens"), usesProfile)});

    group.BeginPart([](const P& p) { return p.LensDistortion.IsAutoCorrectionEnabled; });
    AddNameRow(group, Str(150251, "Maker"), &Profile::m_cameraMaker, [](auto&) { return GetCameraMakers(); });
    AddNameRow(group, Str(150036, "Camera"), &Profile::m_cameraModel,
        [](const Profile& p) { return GetCameraModels(p.m_cameraMaker); });
    AddNameRow(group, Str(150252, "Lens"), &Profile::m_lensModel,
        [](const Profile& p) { return GetLensesOfCamera(p.m_cameraMaker, p.m_cameraModel); });
    group.ShowIf(
        group.AddRow({}, {Note(Str(150253, "No profile is known for this lens. Choose one, or correct by hand."))}),
        [](const P& p) { return p.LensDistortion.Auto.m_distortionModel == Profile::DistortionModel::None; });
    QWidget* fringes = group.MakeCheck(Str(150254, "Colour fringes too"), DEVELOP_FIELD(LensDistortion.Auto.m_doTCA));
    group.EnableIf(fringes, [](const P& p) { return p.LensDistortion.Auto.m_tcaModel != Profile::TCAModel::None; });
    QPushButton* remember = PushButton(Str(150255, "Remember"));
    QObject::connect(remember, &QPushButton::clicked, &group,
        [&group, remember] { ShowRememberMenu(group, remember->mapToGlobal(QPoint(0, remember->height()))); });
    group.AddRow({}, {fringes, remember});
}

} // namespace orv
