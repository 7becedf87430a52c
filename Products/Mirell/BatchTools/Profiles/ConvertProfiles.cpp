// Converts the colours of pictures from one profile to another.
#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/OutputPage.h"
#include "Common/Settings/CColorMgtOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/BatchTools/Files/BatchSaving.h"
#include "Products/Mirell/BatchTools/Profiles/ProfileStep.h"
#include "Products/Mirell/BatchTools/Tools.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

struct ProfileChoice {
    QString from, to;    // paths
    bool usesOwn = true; // what a picture says of its colours counts before `from`
    int intent = 0;
};

ProfileChoice LoadChoice(const orv::RegKey& key, const QString& inputProfile)
{
    const QString usual = orv::GetColorProfilePath(QString::fromUtf16(orv::StandardProfileName));
    ProfileChoice choice{key.GetString(u"BatchIccProfileFrom"_s, usual), key.GetString(u"BatchIccProfileTo"_s, usual),
        key.GetDWORD(u"BatchIccReadProfile"_s, 1) != 0, int(std::min(key.GetDWORD(u"BatchIccIntent"_s, 0), 3U))};
    if (!inputProfile.isEmpty())
        choice.to = inputProfile;
    return choice;
}

void SaveChoice(const orv::RegKey& key, const ProfileChoice& choice)
{
    key.SetString(u"BatchIccProfileFrom"_s, choice.from);
    key.SetString(u"BatchIccProfileTo"_s, choice.to);
    key.SetDWORD(u"BatchIccReadProfile"_s, choice.usesOwn);
    key.SetDWORD(u"BatchIccIntent"_s, uint32_t(choice.intent));
}

QComboBox* MakeProfileList(const std::vector<orv::ColorProfileFile>& profiles, const QString& chosen)
{
    auto* list = new QComboBox;
    for (const auto& [description, path] : profiles)
        list->addItem(description, path);
    int index = list->findData(chosen);
    if (index < 0)
        index = list->findText(orv::GetColorProfileDescription(chosen));
    if (index < 0)
        index = list->findText(u"sRGB"_s, Qt::MatchContains);
    list->setCurrentIndex(std::max(index, 0));
    return list;
}

bool AskForProfiles(QWidget* owner, ProfileChoice& choice, BatchSaving& saving)
{
    CMirellDialog dialog(owner, Str(4276, "Colour profile"), 560);
    const auto profiles = orv::EnumerateColorProfiles();
    QComboBox* to = MakeProfileList(profiles, choice.to);
    QComboBox* from = MakeProfileList(profiles, choice.from);
    auto* intent = new QComboBox;
    intent->addItems({Str(4292, "Perceptual"), Str(4293, "Relative colorimetric"), Str(4294, "Saturation"),
        Str(4295, "Absolute colorimetric")});
    intent->setCurrentIndex(choice.intent);
    auto* form = new CFormPage(160);
    form->AddNote(Str(4280, "Choose the colour profile to convert your"));
    form->AddRow(Str(260100, "Convert to"), to);
    form->AddRow(Str(260101, "Rendering intent"), intent, 240);
    form->AddRow(Str(260102, "Colours are now"), from);
    QCheckBox* usesOwn = form->AddCheck(Str(260103, "Unless the picture has a profile of its own"), choice.usesOwn);
    dialog.Body()->addWidget(form);

    QPushButton* options = PushButton(Str(25831, "Options…"));
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* convert = PushButton(Str(4287, "Convert"), ButtonKind::Default);
    convert->setEnabled(!profiles.empty());
    dialog.SetButtons({MakeHelpButton(Topic::BatchProfiles), options, nullptr, cancel, convert});
    QObject::connect(options, &QPushButton::clicked, &dialog, [&] { ShowSavingOptions(&dialog, saving); });
    QObject::connect(cancel, &QPushButton::clicked, &dialog, &QDialog::reject);
    QObject::connect(convert, &QPushButton::clicked, &dialog, &QDialog::accept);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    choice
        = {from->currentData().toString(), to->currentData().toString(), usesOwn->isChecked(), intent->currentIndex()};
    return true;
}

} // namespace

BatchStep MakeConversionStep(
    const QByteArray& from, const QByteArray& to, bool usesOwn, int intent, bool changesPicture)
{
    const auto convert = [=](BatchPicture& picture, const orv::Progress&) -> orv::Result<> {
        if (picture.pixels->IsGrayscale()) { // greys are the same everywhere
            if (changesPicture)
                return orv::Failure(Str(260070, "The picture stays as it is.").toStdString(), BatchSkips);
            return {};
        }
        const auto convertFrom = [&](const QByteArray& profile) {
            return orv::ConvertDIBBetweenProfiles(picture.pixels, {.from = profile, .to = to, .intent = intent});
        };
        // Without a profile of its own a picture has the chosen one, whatever others would take it for. A damaged one
        // is none.
        orv::CDIBPtr converted;
        if (usesOwn && !picture.profile.isEmpty())
            converted = convertFrom(picture.profile);
        if (converted.IsEmpty())
            converted = convertFrom(from);
        if (converted.IsEmpty())
            return orv::Failure(Str(4296, "The chosen colour profile can't be used").toStdString());
        picture.pixels = converted;
        picture.profile = to;

        if (picture.metadata && picture.metadata->HasKind(MetadataKind::Exif))
            orv::SetColourSpace(picture.exif, !orv::CColorTransform::Make({.from = to, .to = {}}));
        return {};
    };
    return {Str(4279, "Colour profile"), convert};
}

void ConvertProfiles(const BatchCall& call)
{
    QWidget* const owner = call.browser.GetFrameWnd();
    const orv::RegKey key(orv::RegRoot::User, GetBatchToolsKey());
    BatchSaving saving(GetBatchToolsKey(),
        {u"BatchIccProfile"_s, u"BatchIcc"_s, u"BatchIccEncoderParams"_s, u'_' + Str(4289, "converted")});
    ProfileChoice choice = LoadChoice(key, call.browser.GetOptions()->Get<orv::CColorMgtOptions>()->GetInputProfile());
    if (!AskForProfiles(owner, choice, saving))
        return;
    saving.Save();
    if (saving.isRemembered)
        SaveChoice(key, choice);

    BatchJob job = saving.MakeJob(call.pictures);
    job.plan = [=](const BatchSource& source) -> orv::Result<std::vector<BatchOutput>> {
        const auto from = orv::ReadWholeFile(choice.from), to = orv::ReadWholeFile(choice.to);
        if (!from || !to)
            return orv::Failure(Str(4297, "The colour profile can't be read.").toStdString());
        auto output = saving.MakeOutput(source);
        if (!output)
            return orv::Failure(output.error().message);
        output->steps = {MakeConversionStep(*from, *to, choice.usesOwn, choice.intent, output->changesPicture)};
        return std::vector{*std::move(output)};
    };
    RunPictureBatch(call, Str(4282, "Converting the colour profile"), saving, job);
}
