// Lens correction: by the profile of the lens that took the picture, and by hand.
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Develop/Lenses/CXMLLensMappingSettings.h"
#include "Common/PImage/Develop/Lenses/LensDatabase.h"
#include "Common/PImage/Filters/Distortion/AutoLensCorrectionParams.h"
#include "Common/PImage/Filters/Distortion/CDistortionCorrection.h"
#include "Common/PImage/Filters/Distortion/LensModifier.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Tools/View/CGridTool.h"

#include <QComboBox>
#include <QLabel>
#include <QMetaObject>
#include <QPointer>
#include <QThreadPool>
#include <QVBoxLayout>
#include <QWidget>

namespace orv {

using namespace Rows;

namespace {

using Page = CSliderTabFilterPage;

constexpr std::array NameKeys{"CameraMaker", "CameraModel", "CameraLens"};

AutoLensCorrectionParams WantedProfile(const FilterValues& values)
{
    return {.m_cameraMaker = values.Text("CameraMaker"),
        .m_cameraModel = values.Text("CameraModel"),
        .m_lensModel = values.Text("CameraLens"),
        .m_focalLength = values["FocalLength"]};
}

void SetProfile(CDistortionCorrectionParams& params, const FilterCall& call)
{
    AutoLensCorrectionParams profile = WantedProfile(call.values);
    params.m_autoLensCorrection = params.m_autoLensCorrection && LookUpLensProfile(profile);
    profile.m_doTCA = params.m_autoTCACorrection = params.m_autoTCACorrection && params.m_autoLensCorrection;
    if (params.m_autoLensCorrection)
        params.m_pLensModifier = CreateLensModifier(profile);
}

// What the database knows of the chosen names.
struct Offer {
    AutoLensCorrectionParams profile;
    bool isKnown, isRemembered; // by the person, who has chosen this profile for names that the database doesn't know
    std::array<QStringList, NameKeys.size()> lists;
};

Offer AskDatabase(AutoLensCorrectionParams profile)
{
    // Develop has remembered them as the file names them, but for the maker's short name.
    const QString maker = profile.m_cameraMaker;
    const auto shot = LensProfileMapping::Key::Of(
        {.model = profile.m_cameraModel.trimmed(), .lens = profile.m_lensModel.trimmed()});
    bool isKnown = LookUpLensProfile(profile), isRemembered = false;
    if (!isKnown)
        for (const LensProfileMapping& own : CXMLLensMappingSettings::GetInstance().GetAllMappings())
            if (maker.contains(own.key.maker, Qt::CaseInsensitive) && own.key.model == shot.model
                && own.key.lens == shot.lens) {
                AutoLensCorrectionParams chosen{.m_cameraMaker = own.profileMaker,
                    .m_cameraModel = own.profileModel,
                    .m_lensModel = own.profileLens,
                    .m_focalLength = profile.m_focalLength};
                isKnown = isRemembered = LookUpLensProfile(chosen);
                if (isKnown)
                    profile = chosen;
                break;
            }
    return {profile, isKnown, isRemembered,
        {GetCameraMakers(), GetCameraModels(profile.m_cameraMaker),
            GetLensesOfCamera(profile.m_cameraMaker, profile.m_cameraModel)}};
}

class CLensChoice final : public QWidget {
public:
    explicit CLensChoice(Page& page)
        : m_page(page)
        , m_pVerdict(Note({}))
    {
        auto* column = new QVBoxLayout(this);
        column->setContentsMargins({});
        column->setSpacing(0);
        for (size_t index = 0;
             const QString& caption : {Str(26343, "Camera make"), Str(26344, "Camera model"), Str(26345, "Lens")}) {
            column->addWidget(CaptionedRow(caption, m_lists[index] = new QComboBox));
            connect(m_lists[index], &QComboBox::textActivated, this,
                [&page, index](const QString& name) { page.Change(NameKeys[index], name); });
            ++index;
        }
        m_pVerdict->setWordWrap(true);
        column->addWidget(m_pVerdict);
        page.Follow(this, [this] { Ask(); });
    }

private:
    void Ask()
    {
        if (m_page.Values()["AutoEnabled"] == 0) // else a page that was only opened would look changed
            return;
        const auto* session = dynamic_cast<CEditMgr*>(&m_page.Host().GetFilterHost());
        const auto camera = session && m_page.Values()["IsOfPicture"] == 0
            ? session->Document()->GetState().cameraSettings
            : std::nullopt;
        if (camera) // when the page opens, and after a reset
            return m_page.Change(m_page.Edited()
                                     .Set("IsOfPicture", 1.0)
                                     .Set("CameraMaker", camera->cameraMake)
                                     .Set("CameraModel", camera->cameraModel)
                                     .Set("CameraLens", camera->lensModel)
                                     .Set("FocalLength", camera->focalLength));
        const AutoLensCorrectionParams wanted = WantedProfile(m_page.Values());
        if (std::exchange(m_asked, wanted) == wanted)
            return;
        QThreadPool::globalInstance()->start([self = QPointer(this), wanted] {
            QMetaObject::invokeMethod(qApp, [self, wanted, offer = AskDatabase(wanted)] {
                if (self && self->m_asked == wanted)
                    self->Show(offer);
            });
        });
    }
    void Show(const Offer& offer)
    {
        if (offer.isRemembered) // asks once more, for what it is called there
            return m_page.Change(m_page.Edited()
                                     .Set("CameraMaker", offer.profile.m_cameraMaker)
                                     .Set("CameraModel", offer.profile.m_cameraModel)
                                     .Set("CameraLens", offer.profile.m_lensModel));
        for (size_t index = 0; const QString& name :
             {offer.profile.m_cameraMaker, offer.profile.m_cameraModel, offer.profile.m_lensModel}) {
            QComboBox* list = m_lists[index];
            list->clear();
            list->setPlaceholderText(name);
            list->setToolTip(name);
            list->addItems(offer.lists[index++]);
            list->setCurrentIndex(list->findText(name, Qt::MatchFixedString));
        }
        m_pVerdict->setText(offer.isKnown
                ? Str(143232, "This lens has a profile.")
                : Str(143233, "No profile was found. Choose the camera and the lens, or correct by hand."));
    }

    Page& m_page;
    std::array<QComboBox*, NameKeys.size()> m_lists{};
    QLabel* m_pVerdict;
    std::optional<AutoLensCorrectionParams> m_asked;
};

void ShowGrid(Page& page)
{
    page.Host().SelectTool(page.Values()["ShowGrid"] != 0 ? GridTool : NoTool);
}

} // namespace

void DescribeLens(FilterDescriptions& pages)
{
    const FilterRow::Condition byProfile = Is("AutoEnabled", 1);
    FilterDescription& page
        = pages.Add("LENS_CORRECTION", 130, "LensCorrection", Str(8889, "Lens correction"))
              .Runs(KindOf<CDistortionCorrection>(SetProfile))
              .Tool(ShowGrid)
              .With({Group(Str(143234, "Profile")),
                  Switch("AutoEnabled", Str(143235, "Correct by the lens's profile"))
                      .Field("IsAutoLensCorrectionEnabled")
                      .Default(0),
                  Control([](Page& own) { return new CLensChoice(own); }).ShownIf(byProfile), StoredText("CameraMaker"),
                  StoredText("CameraModel"), StoredText("CameraLens"), Stored("IsOfPicture", 0, 1),
                  Number("FocalLength", Str(143236, "Focal length"), 0, 5000)
                      .Field("")
                      .Decimals(1)
                      .Default(50)
                      .ShownIf(byProfile),
                  Switch("TCAEnabled", Str(26342, "Correct colour fringes"))
                      .Field("IsAutoTCACorrectionEnabled")
                      .ShownIf(byProfile),
                  Group(Str(143237, "By hand")),
                  Slider("ManualStrength", Str(28105, "Strength"), -100, 100).Field("Strength"),
                  Switch("ShowGrid", Str(143259, "Show grid")).Field("").Remembered().Then(ShowGrid),
                  Colour("Color", Str(143063, "Background")).EnabledIf(Is("Transparency", 0)),
                  Switch("Transparency", Str(143108, "Transparent background")).Field("UseTransparentBg").Default(1)});
    page.info.traits = {.ignoresSelection = true};
    page.info.usesPresets = false;
    page.hasEffect = [](const FilterValues& values) {
        return values["ManualStrength"] != 0 || (values["AutoEnabled"] != 0 && !values.Text("CameraModel").isEmpty());
    };
}

} // namespace orv
