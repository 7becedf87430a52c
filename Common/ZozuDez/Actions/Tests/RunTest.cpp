#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/Utils/CXMLParser.h"
#include "Common/ZozuDez/Actions/CActionRecorder.h"
#include "Common/ZozuDez/Actions/CRunLengthEncoding.h"
#include "Common/ZozuDez/Actions/RunOnDocument.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/Tests/TestSession.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

struct RunTest
    : testing::Test
    , TestSession {
    RunTest() { Open(); }
    CActionRecorder recorder{session};
};

} // namespace

// A mask of black and white alone has the older form, any other the dense one; both give it back.
TEST(MaskText, Roundtrip)
{
    const CDIBPtr mask = CDIBFactory::GetInstance()->GetGrayDIB(300, 7);
    for (const int grey : {255, 77}) {
        for (int y = 0; y < 7; ++y)
            for (int x = 0; x < 300; ++x)
                mask->GetScanLine(y)[x] = uint8_t(x > 20 * y ? grey : 0);
        const QString text = CRunLengthEncoding::Encode(mask);
        EXPECT_EQ(CRunLengthEncoding::IsBinaryText(text), grey == 255);
        EXPECT_TRUE(IP_PixelsEqual(CRunLengthEncoding::Decode(text), mask));
        EXPECT_TRUE(
            CRunLengthEncoding::Decode(text.first(text.indexOf(u',', text.size() / 2) + 1))); // the rest is black
    }
    EXPECT_FALSE(CRunLengthEncoding::Decode(u"Width=99999999;Height=99999999;0;255;"));
}

// What was recorded gives the same picture again, also after undo and redo on the way.
TEST_F(RunTest, PlaysWhatWasRecorded)
{
    const EditState before = session.Picture().GetState();
    recorder.Start();
    session.Selection().SetSelection(MakeBox({10, 10, 20, 20}));
    session.Layers().AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert));
    session.Layers().DuplicateLayer(0);
    session.Layers().SetLayerOpacity(1, 30);
    session.Layers().SetLayerOpacity(1, 40);
    session.Layers().SetLayerBlendMode(1, BlendMode::Multiply);
    session.History().Undo();
    EXPECT_EQ(recorder.GetSteps().size(), 4U);
    session.History().Redo();
    EXPECT_EQ(recorder.GetSteps().size(), 5U);
    EXPECT_TRUE(recorder.GetMissing().isEmpty());
    recorder.Stop();

    const CActionScript script(u"Test"_s, {}, recorder.GetSteps());
    EditState state = before;
    const RunResult result = RunOnDocument(script, state, ScriptRun::For(script, true));
    EXPECT_EQ(result.outcome, RunResult::Done) << result.reason.toStdString();
    EXPECT_TRUE(IP_PixelsEqual(FlattenDocument(state.document), Flattened()));
}

// A step that finds nothing to do is no failure: the run may repeat what the script did.
TEST_F(RunTest, FlattensWhatIsFlat)
{
    const std::shared_ptr<CEditAction> hide = FindActionKind(u"SetAllLayerVisibility")->Create();
    const ActionSteps steps{CreateStepFromAction(FindActionKind(u"FlattenImage")->Create()), CreateStepFromAction(hide),
        CreateStepFromAction(hide)};
    EditState state = session.Picture().GetState();
    const RunResult result = RunOnDocument(CActionScript(u"Test"_s, {}, steps), state,
        {.options = {.commits = true, .flattensBeforeFirstEdit = true, .flattens = true}});
    EXPECT_EQ(result.outcome, RunResult::Done) << result.reason.toStdString();
    EXPECT_EQ(state.document.layers.size(), 1U);
}

TEST_F(RunTest, EndsWhenTheRecordedSelectionIsDamaged)
{
    for (const QString& mask : {QString(), u"Width=4,Height=4,9x1,"_s}) {
        CXMLNode element(u"Selection"_s);
        element.SetVersionAttribute(1, 0);
        element.AddAttributeInt(u"idx"_s, 0);
        element.AddChildText(u"Mask"_s, mask);
        int index = 0;
        const ActionSteps steps{CreateStepFromXml(element, index, {})};
        EditState state = session.Picture().GetState();
        const RunResult result = RunOnDocument(CActionScript(u"Test"_s, {}, steps), state);
        EXPECT_EQ(result.outcome, mask.isEmpty() ? RunResult::Done : RunResult::Failed);
    }
}

// What a script adds lies above all that a picture has, and its next steps find it there.
TEST_F(RunTest, AddsAboveTheLayersThatAreThere)
{
    recorder.Start();
    session.Layers().AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert));
    session.Layers().SetLayerOpacity(1, 40);
    recorder.Stop();
    const CActionScript script(u"Test"_s, {}, recorder.GetSteps());

    session.Open(MakePicture());
    session.Layers().DuplicateLayer(0);
    session.Layers().DuplicateLayer(0);
    session.Layers().SelectLayers({1});
    EditState state = session.Picture().GetState();
    EXPECT_EQ(RunOnDocument(script, state, ScriptRun::For(script, true)).outcome, RunResult::Done);
    std::vector<int> opacities;
    for (const CEMLayer& layer : state.document.layers)
        opacities.push_back(layer.GetProperties().opacity);
    EXPECT_EQ(opacities, std::vector({100, 100, 100, 40}));
}
