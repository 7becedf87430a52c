#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/Develop/Tests/DevelopSamples.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/UIControls/CHistogramMarker.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/CDevelopPage.h"
#include "Common/ZozuDez/Develop/DevelopScope.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CViewTabManager.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPainter>
#include <QWheelEvent>

#include <gtest/gtest.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// All hues at all brightnesses, with a grain; a warm grey card in the middle, and a red eye.
QImage MakeScene()
{
    QImage scene(240, 160, QImage::Format_RGB32);
    for (int y = 0; y < scene.height(); ++y)
        for (int x = 0; x < scene.width(); ++x)
            scene.setPixelColor(x, y, QColor::fromHsl(x * 3 / 2, 150, 30 + y * 5 / 4 + (x * 7 + y * y) % 13));
    QPainter painter(&scene);
    painter.fillRect(100, 60, 40, 40, QColor(150, 130, 105));
    painter.fillRect(38, 38, 5, 5, QColor(230, 20, 20));
    return scene;
}

struct Develop {
    explicit Develop(bool isRaw = false)
    {
        canvas.resize(480, 400);
        canvas.show();
        page.show();
        session.Open(
            isRaw ? DevelopPicture{Photograph(MakeScene()), MakeCamera()} : DevelopPicture{FromQImage(MakeScene())});
        for (const DevelopTab tab : AllDevelopTabs) {
            page.SelectTab(tab);
            page.UnfoldGroups(true);
        }
        preview.Wait();
    }

    template<typename Widget = QAbstractButton>
    Widget& Find(const QString& group, const QString& name)
    {
        QApplication::processEvents(); // new controls are shown
        for (CDevelopGroup* candidate : page.findChildren<CDevelopGroup*>())
            for (Widget* widget : candidate->findChildren<Widget*>())
                if (candidate->GetTitle() == group && !candidate->isHidden() && widget->isVisibleTo(candidate)
                    && (widget->accessibleName() == name || widget->property("text") == name))
                    return *widget;
        throw std::runtime_error("there is no " + name.toStdString());
    }
    void Fetch(DevelopTab tab, const QString& title)
    {
        page.SelectTab(tab);
        const auto groups = page.findChildren<CDevelopGroup*>();
        (*std::ranges::find_if(groups, [&](CDevelopGroup* group) {
            return group->GetTitle() == title && group->parentWidget()->isVisible();
        }))->Fetch(true);
    }
    void Set(const QString& group, const QString& slider, double value)
    {
        Find<CMirellFancySlider>(group, slider).SetValueByUser(value, CValueControl::Settled::Yes);
    }
    void Drag(QPointF from, QPointF to, Qt::MouseButton button = Qt::LeftButton)
    {
        preview.Wait();
        const auto send = [&](QEvent::Type type, QPointF at, Qt::MouseButton changed, Qt::MouseButtons down) {
            const QPointF place = canvas.View().ImageToViewPoint(at);
            QMouseEvent event(type, place, canvas.View().mapToGlobal(place), changed, down, {});
            QApplication::sendEvent(&canvas.View(), &event);
        };
        send(QEvent::MouseButtonPress, from, button, button);
        for (int step = 1; step <= 4 && from != to; ++step)
            send(QEvent::MouseMove, from + (to - from) * step / 4, Qt::NoButton, button);
        send(QEvent::MouseButtonRelease, to, button, {});
    }
    void Turn(QPointF at, int notches, Qt::KeyboardModifiers modifiers = {})
    {
        const QPointF place = canvas.View().ImageToViewPoint(at);
        QWheelEvent event(
            place, canvas.View().mapToGlobal(place), {}, {0, notches * 120}, {}, modifiers, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&canvas.View(), &event);
    }
    void Choose(const QString& group, const QString& list, const QString& entry)
    {
        auto& choice = Find<QComboBox>(group, list);
        choice.setCurrentText(entry);
        Q_EMIT choice.activated(choice.currentIndex());
        preview.Wait();
    }
    // As a file would get it: by way of the stored text.
    [[nodiscard]] QImage Saved() const
    {
        const DevelopPicture& picture = session.GetPicture();
        return ToQImage(ApplyDevelopProcessing(
            picture.source, SerializeDevelopParams(session.GetParams()), {.raw = picture.raw, .format = FormatBGR24}));
    }

    CDevelopSession session;
    CViewTabManager canvas;
    CDevelopPreview preview{session, canvas};
    CDevelopPage page{preview};
};

int Spread(QColor colour)
{
    return std::max({colour.red(), colour.green(), colour.blue()})
        - std::min({colour.red(), colour.green(), colour.blue()});
}

} // namespace

TEST(DevelopPage, EverySliderIsOneStepOfItsOwnGroupAndSurvivesTheText)
{
    for (const bool isRaw : {false, true}) {
        Develop test(isRaw);
        for (const DevelopGroupInfo& info : GetDevelopGroups()) {
            if (info.icon)
                continue;
            const auto groups = test.page.findChildren<CDevelopGroup*>();
            CDevelopGroup* group = *std::ranges::find(groups, Str(info.title), &CDevelopGroup::GetTitle);
            const QImage before = test.Saved();
            int moved = 0;
            for (CMirellFancySlider* slider : group->findChildren<CMirellFancySlider*>()) {
                if (info.tab == DevelopTab::Repair || group->isHidden() || !slider->isVisibleTo(group)
                    || !slider->isEnabled())
                    continue;
                SCOPED_TRACE((group->GetTitle() + u' ' + slider->accessibleName()).toStdString());
                const CDevelopParams earlier = test.session.GetParams();
                const double shownBefore = slider->GetValue();
                slider->SetValueByUser(slider->Least() * 0.4 + slider->Greatest() * 0.6, CValueControl::Settled::No);
                slider->SetValueByUser(slider->Least() * 0.3 + slider->Greatest() * 0.7, CValueControl::Settled::Yes);
                const double shown = slider->GetValue();
                ASSERT_EQ(test.session.GetPosition(), ++moved);

                CDevelopParams read = earlier;
                DeserializeDevelopParams(SerializeDevelopParams(test.session.GetParams(),
                                             info.groups | DevelopGroupSelection{DevelopGroup::Crop}),
                    read);
                EXPECT_TRUE(read.IsEqual(&test.session.GetParams()));
                test.session.Undo();
                EXPECT_EQ(slider->GetValue(), shownBefore);
                test.session.Redo();
                EXPECT_EQ(slider->GetValue(), shown);
            }
            EXPECT_TRUE(moved == 0 || test.Saved() != before) << group->GetTitle().toStdString();
            if (moved > 0)
                EXPECT_TRUE(test.Find(group->GetTitle(), u"Reset "_s + group->GetTitle()).isEnabled())
                    << group->GetTitle().toStdString();
            test.session.GoToStep(0);
            EXPECT_FALSE(test.session.IsModified());
        }
    }
}

TEST(DevelopPage, ThePickerMakesGreyWhereverThePictureIsTurned)
{
    for (const bool isRaw : {false, true}) {
        Develop test(isRaw);
        test.Find(u"Turn and straighten"_s, u"Turn right"_s).click();
        ASSERT_GT(Spread(test.Saved().pixelColor(80, 120)), 30);
        test.Find(u"White balance"_s, u"Click on something that should be grey"_s).click();
        test.Drag({80, 120}, {80, 120});
        EXPECT_LE(Spread(test.Saved().pixelColor(80, 120)), 6) << isRaw;
        EXPECT_EQ(test.session.GetPosition(), 2);

        // Beside the choice: as it was, and as it is now.
        const QImage swatch
            = test.Find<QWidget>(u"White balance"_s, u"Picked grey, before and after"_s).grab().toImage();
        const QColor earlier = swatch.pixelColor(5, 5), now = swatch.pixelColor(18, 18);
        EXPECT_GT(Spread(earlier), 25);
        EXPECT_LE(Spread(now), 10);
        EXPECT_NEAR(qGray(earlier.rgb()), qGray(now.rgb()), 30);
    }
}

TEST(DevelopPage, ADrawnLineBecomesLevelAndNoCornerIsEmpty)
{
    Develop test;
    test.Find(u"Turn and straighten"_s, u"Draw along something level or upright"_s).click();
    test.Drag({40, 90}, {200, 70});
    const CDevelopGeometryMapper mapper = test.session.GetMapper();
    EXPECT_NEAR(mapper.MapToOutput({40, 90}).y(), mapper.MapToOutput({200, 70}).y(), 1);
    const QRectF all({}, mapper.GetOutputSize());
    EXPECT_NEAR(all.width() / all.height(), 1.5, 0.03);
    for (const QPointF corner : QPolygonF(all))
        EXPECT_TRUE(QRectF(-0.5, -0.5, 241, 161).contains(mapper.MapToSource(corner)));

    test.Set(u"Turn and straighten"_s, u"Straighten"_s, 0);
    EXPECT_EQ(test.Saved().size(), QSize(240, 160));
}

TEST(DevelopPage, ADraggedCropTurnsAlong)
{
    Develop test;
    test.Find(u"Crop"_s, u"Frame"_s).click();
    test.Drag({239.5, 159.5}, {120, 80});
    const QImage cropped = test.Saved();
    EXPECT_NEAR(cropped.width(), 120, 2);
    EXPECT_EQ(test.canvas.View().GetImageSize(), QSize(240, 160));

    test.Find(u"Turn and straighten"_s, u"Turn left"_s).click();
    test.preview.EndTool();
    test.preview.Wait();
    EXPECT_EQ(test.Saved(), cropped.transformed(QTransform().rotate(-90)));
    EXPECT_EQ(test.canvas.View().GetImageSize(), cropped.size().transposed());
}

TEST(DevelopPage, ASizeThatIsBeingTypedIsMeantForThisPicture)
{
    Develop test;
    auto* const typed = test.Find<QAbstractSpinBox>(u"Crop"_s, u"Width"_s).findChild<QLineEdit*>();
    typed->selectAll();
    typed->insert(u"100"_s);
    test.Set(u"General"_s, u"Contrast"_s, 30);
    EXPECT_EQ(typed->text(), u"100"_s);
    test.session.Settle(); // as before another picture comes
    EXPECT_EQ(test.Saved().width(), 100);
    test.session.Open({FromQImage(MakeScene())});
    EXPECT_EQ(typed->text(), u"240"_s);
    test.session.Settle();
    EXPECT_FALSE(test.session.IsModified());
}

TEST(DevelopPage, TheWheelOverTheFrameStraightensByTenthsOfADegree)
{
    Develop test;
    test.Find(u"Crop"_s, u"Frame"_s).click();
    test.preview.Wait();
    test.Turn({120, 80}, 2);
    test.Turn({120, 80}, -1, Qt::ShiftModifier);
    EXPECT_NEAR(test.session.GetParams().Rotation.StraightenAngle, -0.8, 1e-9);
    EXPECT_EQ(test.session.GetPosition(), 1);
    for (const auto& [button, expected] :
        {std::pair(u"Turn 5 degrees left"_s, -5), {u"Turn 5 degrees right"_s, 0}, {u"Turn 5 degrees right"_s, 5}}) {
        test.Find(u"Turn and straighten"_s, button).click();
        EXPECT_EQ(test.session.GetParams().Rotation.StraightenAngle, expected);
    }
}

TEST(DevelopPage, TheWheelOverThePictureSetsTheBrushAndThatIsKept)
{
    for (const auto& [tab, group] :
        {std::pair(DevelopTab::Tune, u"Brushes"_s), {DevelopTab::Repair, u"Heal and clone"_s}}) {
        SCOPED_TRACE(group.toStdString());
        Develop test;
        test.Fetch(tab, group);
        const auto get = [&](const QString& slider) { return test.Find<CMirellFancySlider>(group, slider).GetValue(); };
        const double size = get(u"Size"_s), feathering = get(u"Feathering"_s);
        test.Turn({120, 80}, 2);
        test.Turn({120, 80}, -3, Qt::ShiftModifier);
        EXPECT_EQ(get(u"Size"_s), size + 2);
        EXPECT_EQ(get(u"Feathering"_s), feathering - 3);
        if (tab == DevelopTab::Tune) {
            Develop next;
            next.Fetch(tab, group);
            EXPECT_EQ(next.Find<CMirellFancySlider>(group, u"Size"_s).GetValue(), size + 2);
        }
        test.Turn({120, 80}, -2);
        test.Turn({120, 80}, 3, Qt::ShiftModifier);
    }
}

TEST(DevelopPage, EveryCropBeginsWithTheRatioThatWasKept)
{
    const auto choose = [](Develop& test, const QString& entry) { test.Choose(u"Crop"_s, u"Ratio"_s, entry); };
    Develop first;
    choose(first, u"1 : 1"_s);
    choose(first, u"Begin every crop like this"_s);
    Develop next;
    EXPECT_EQ(next.Saved().size(), QSize(240, 160));
    next.Find(u"Crop"_s, u"Frame"_s).click();
    EXPECT_EQ(next.Saved().size(), QSize(160, 160));

    choose(next, u"As the picture"_s);
    choose(next, u"Begin every crop like this"_s);
    Develop last;
    last.Find(u"Crop"_s, u"Frame"_s).click();
    EXPECT_EQ(last.session.GetPosition(), 0);
}

TEST(DevelopPage, ToolsWorkWhereTheHandIs)
{
    Develop test;
    const QImage before = test.Saved();
    test.Find(u"Red eyes"_s, u"Mark eyes"_s).click();
    test.Drag({40.5, 40.5}, {40.5, 40.5});
    test.Set(u"Red eyes"_s, u"Size"_s, 50);
    EXPECT_LT(test.Saved().pixelColor(40, 40).red(), 120);

    test.Find<QComboBox>(u"Heal and clone"_s, u"Method"_s).setCurrentIndex(1);
    test.Set(u"Heal and clone"_s, u"Size"_s, 70);
    test.Find(u"Heal and clone"_s, u"Repair brush"_s).click();
    test.Drag({120, 80}, {120, 80}, Qt::RightButton);
    test.Drag({200, 30}, {204, 30});
    EXPECT_NEAR(test.Saved().pixelColor(202, 30).blue(), 105, 6);

    test.Find(u"Colour bands"_s, u"Drag a colour of the picture up or down"_s).click();
    test.Drag({80, 50}, {80, 150});
    EXPECT_LT(Spread(test.Saved().pixelColor(80, 50)), Spread(before.pixelColor(80, 50)) * 2 / 3);
    EXPECT_NEAR(Spread(test.Saved().pixelColor(160, 50)), Spread(before.pixelColor(160, 50)), 3);
    EXPECT_EQ(test.session.GetPosition(), 4);
}

TEST(DevelopPage, ASwitchKeepsTheValuesAndTheOriginalIsOnlyShown)
{
    Develop test;
    const QImage plain = test.Saved();
    test.Set(u"General"_s, u"Exposure"_s, 1);
    const QImage bright = test.Saved();
    test.preview.Wait();
    EXPECT_EQ(ToQImage(test.canvas.View().GetImage()).pixel(120, 80), bright.pixel(120, 80));
    test.canvas.ShowOriginal(true);
    test.preview.Wait();
    EXPECT_EQ(ToQImage(test.canvas.View().GetImage()).pixel(120, 80), plain.pixel(120, 80));

    for (const QImage& expected : {plain, bright}) {
        test.Find(u"General"_s, u"Use General"_s).click();
        EXPECT_EQ(test.Saved(), expected);
    }
    test.session.MarkSaved();
    test.Find(u"General"_s, u"Reset General"_s).click();
    EXPECT_TRUE(test.session.IsModified());
    test.session.Undo();
    EXPECT_FALSE(test.session.IsModified());
}

TEST(DevelopPage, KeysMeanTheGroupsAsTheyStandInTheTab)
{
    Develop test;
    const QImage plain = test.Saved();
    test.Set(u"General"_s, u"Exposure"_s, 1);
    test.page.SelectTab(DevelopTab::Tune);
    test.page.UnfoldGroups(false);
    test.page.SwitchGroup(0); // brushes are before it, but none is in use
    EXPECT_EQ(test.Saved(), plain);
    test.page.OpenGroup(0);
    EXPECT_TRUE(test.Find<CMirellFancySlider>(u"General"_s, u"Exposure"_s).isVisible());
    test.page.OpenGroup(99);
}

TEST(DevelopPage, AnEffectActsWhileItIsTickedAndAsFarAsItsOpacity)
{
    Develop test;
    const QImage plain = test.Saved();
    for (const QString& effect : {u"Photo effect"_s, u"Add colour"_s, u"Gradient map"_s}) {
        test.Find(u"Effects"_s, effect).click();
        EXPECT_NE(test.Saved(), plain);
        test.Set(u"Effects"_s, u"Opacity"_s, 0);
        EXPECT_NEAR(test.Saved().pixelColor(120, 80).red(), plain.pixelColor(120, 80).red(), 1);
        test.session.GoToStep(0);
    }
}

TEST(DevelopPage, ADrawnLightCurveOutlivesTheSlidersOfTheOtherSide)
{
    Develop test;
    CDevelopParams params = test.session.GetParams();
    CDevelopLightingParams& drawn = params.Lighting;
    drawn.Active = drawn.UseCurves = true;
    drawn.Mode = CDevelopLightingParams::Kind::Advanced;
    drawn.Advanced.IsAutoBrightenCurve = false;
    drawn.BrighteningCurve.fill(2);
    test.session.Apply(params, {DevelopGroup::Lighting}, u"Drawn"_s);
    test.preview.Wait();
    for (const QString& slider : {u"Highlights"_s, u"Darken by"_s}) {
        test.Set(u"Lighting"_s, slider, 70);
        EXPECT_TRUE(test.session.GetParams().Lighting.UseCurves);
        EXPECT_EQ(test.session.GetParams().Lighting.BrighteningCurve, drawn.BrighteningCurve);
    }
    test.Set(u"Lighting"_s, u"Shadows"_s, 70);
    EXPECT_FALSE(test.session.GetParams().Lighting.UseCurves);
}

TEST(DevelopPage, LightIsGivenAndTakenWhereTheHandIsOnThePicture)
{
    Develop test;
    test.Choose(u"Lighting"_s, u"Method"_s, u"Tone equaliser"_s);
    const QImage before = test.Saved();
    const QPointF dark(60, 20);
    test.Find(
            u"Lighting"_s, u"Drag an area of the picture up to brighten it, with the right button down to darken it"_s)
        .click();
    const auto change = [&] { return qGray(test.Saved().pixel(60, 20)) - qGray(before.pixel(60, 20)); };
    test.Drag(dark, dark + QPointF(0, -15));
    EXPECT_GT(change(), 3);
    test.session.GoToStep(1);
    test.Drag(dark, dark + QPointF(0, 15), Qt::RightButton);
    EXPECT_LT(change(), 0);
    test.session.GoToStep(1);
    test.Turn(dark, 3);
    const auto& bands = test.session.GetParams().Lighting.Tarvix;
    EXPECT_NEAR(std::ranges::max(bands.BrighteningEQPoints), 0.025, 0.006); // 0.03 on a band
    EXPECT_FALSE(bands.IsAutoBrightenCurve);
    EXPECT_EQ(test.session.GetPosition(), 2);
    test.Choose(u"Lighting"_s, u"Method"_s, u"Simple"_s); // the next picture begins with it
}

TEST(DevelopPage, OneLevelIsFoundOrResetAlone)
{
    Develop test;
    auto& levels = test.Find<CHistogramMarker>(u"Tone curves"_s, u"Levels"_s);
    const DevelopCurve& curve = test.session.GetParams().ToneCurves.Curves[0];
    Q_EMIT levels.DoubleClicked(CHistogramMarker::None);
    EXPECT_FALSE(test.session.CanUndo());
    Q_EMIT levels.DoubleClicked(CHistogramMarker::Black);
    const int black = curve.BlackPoint;
    EXPECT_GT(black, 0);
    EXPECT_EQ(curve.WhitePoint, 255);
    Q_EMIT levels.DoubleClicked(CHistogramMarker::White);
    EXPECT_LT(curve.WhitePoint, 255);
    Q_EMIT levels.MenuRequested(CHistogramMarker::White);
    EXPECT_EQ(curve.WhitePoint, 255);
    EXPECT_EQ(curve.BlackPoint, black);
}

// Their tables came from another program, without the points that made them.
TEST(DevelopPage, OldColourCurvesAreEditedWithoutLosingThem)
{
    CDevelopParams params;
    params.AdvancedHSL.Active = true;
    params.AdvancedHSL.Mode = ColorMode::Curves;
    params.AdvancedHSL.SaturationCurve.fill(-40);
    Develop test;
    test.session.Open({FromQImage(MakeScene()), {}, SerializeDevelopParams(params)});
    test.preview.Wait();
    const auto& curve = test.session.GetParams().AdvancedHSL.SaturationCurve;
    test.Set(u"Colour bands"_s, u"Green"_s, 50);
    EXPECT_NEAR(curve[0], -40, 1);
    EXPECT_GT(curve[79], -10);
    test.Set(u"Colour bands"_s, u"Green"_s, 0);
    EXPECT_EQ(curve, params.AdvancedHSL.SaturationCurve);
    test.Set(u"Colour bands"_s, u"All colours"_s, 25);
    EXPECT_EQ(curve[0], -8);
    test.Choose(u"Colour bands"_s, u"Method"_s, u"Colour curves"_s); // which it is
    EXPECT_EQ(curve[0], -8);
    test.Choose(u"Colour bands"_s, u"Method"_s, u"Colour sliders"_s);
    test.Set(u"Colour bands"_s, u"Green"_s, 50);
    test.session.Open({FromQImage(MakeScene()), {}, SerializeDevelopParams(test.session.GetParams())}); // the next day
    test.Choose(u"Colour bands"_s, u"Method"_s, u"Colour curves"_s);
    EXPECT_NEAR(curve[0], -8, 1);
    EXPECT_GT(curve[79], 15);
    test.Choose(u"Colour bands"_s, u"Method"_s, u"Colour sliders"_s); // the next picture begins with it
}

TEST(DevelopPage, PastingTakesOnlyWhatWasCopied)
{
    Develop test;
    test.Set(u"General"_s, u"Contrast"_s, 30);
    test.Set(u"Vignette"_s, u"Strength"_s, -50);
    CopyScope(test.preview, {.title = u"General"_s, .groups = DevelopGroupSelection::ExposureValues()}, nullptr);
    test.session.Open({FromQImage(MakeScene())});
    PasteScope(test.preview, {});
    EXPECT_EQ(test.session.GetParams().Exposure.Contrast, 30);
    EXPECT_EQ(test.session.GetParams().PostCropVignette.Strength, 0);

    CDevelopParams mended;
    mended.CloneHeal = {{{true}}, {u"stroke"_s}};
    mended.RedEye = {{{true}}, {{{0.2, 0.2}, 0.01, 0.5}}};
    test.session.Apply(mended, GetTabGroups(DevelopTab::Repair), u"Mended"_s);
    CopyScope(test.preview, {.title = u"Repair"_s, .groups = GetTabGroups(DevelopTab::Repair)}, nullptr);
    test.session.Open({FromQImage(MakeScene())});
    PasteScope(test.preview, {});
    EXPECT_TRUE(test.session.GetParams().HasCloneHealStrokes());
    EXPECT_TRUE(test.session.GetParams().RedEye.Eyes.empty());
}

TEST(DevelopPage, NoCropThatComesFromElsewhereShowsWhatLiesBesideThePicture)
{
    Develop test;
    const auto hasEmptyCorner = [&] {
        const CDevelopGeometryMapper mapper = test.session.GetMapper();
        const QSize source = test.session.GetPicture().source->GetSize();
        return std::ranges::any_of(QPolygonF(QRectF({}, mapper.GetOutputSize())), [&](QPointF corner) {
            return !QRectF(QPointF(-1, -1), source + QSize(2, 2)).contains(mapper.MapToSource(corner));
        });
    };
    test.Set(u"Turn and straighten"_s, u"Straighten"_s, 10);
    const CDevelopParams straightened = test.session.GetParams();
    ResetScope(test.session, {.title = u"Crop"_s, .groups = {DevelopGroup::Crop}});
    EXPECT_FALSE(hasEmptyCorner()) << "reset";

    CopyDevelopSettings(straightened, DevelopGroupSelection::All());
    test.session.Open({FromQImage(MakeScene().copy(0, 0, 60, 160))});
    PasteScope(test.preview, {});
    EXPECT_FALSE(hasEmptyCorner()) << "pasted";
    EXPECT_GT(test.session.GetMapper().GetOutputSize().height(), 100);
}

TEST(DevelopPage, APastedTurnTakesAlongOnlyWhatIsThePicturesOwn)
{
    using enum DevelopGroup;
    for (const DevelopGroup other : {Crop, Perspective}) {
        Develop test;
        test.Set(u"Perspective"_s, u"Vertical"_s, 40);
        CDevelopParams turned = test.session.GetParams();
        turned.Rotation = {{{true}}, 1};
        CopyDevelopSettings(turned, {Rotation, other});
        PasteScope(test.preview, {});
        const CDevelopPerspectiveParams& perspective = test.session.GetParams().Perspective;
        EXPECT_EQ(test.session.GetParams().Rotation.Rotate90, 1);
        EXPECT_EQ(std::pair(perspective.Vertical, perspective.Horizontal),
            other == Crop ? std::pair(0, -40) : std::pair(40, 0));
    }
}

TEST(DevelopPage, APastedLensCorrectionIsThatOfThePicturesOwnLens)
{
    Develop test;
    const auto open = [&](const char* lens) {
        DevelopPicture picture{FromQImage(MakeScene())};
        picture.lens
            = {.m_lensModel = QString::fromLatin1(lens), .m_tcaModel = AutoLensCorrectionParams::TCAModel::Linear};
        test.session.Open(picture);
    };
    open("35mm");
    test.Find<>(u"Lens correction"_s, u"Use the profile of the lens"_s).click();
    test.Find<>(u"Lens correction"_s, u"Colour fringes too"_s).click();
    CopyScope(test.preview, {.title = u"Lens correction"_s, .groups = {DevelopGroup::LensDistortion}}, nullptr);
    open("50mm");
    PasteScope(test.preview, {});
    EXPECT_EQ(test.session.GetParams().LensDistortion.Auto.m_lensModel, u"50mm"_s);
    EXPECT_TRUE(test.session.GetParams().LensDistortion.Auto.m_doTCA);
}

TEST(DevelopSession, SettingsThatTheFileDoesntShowCanBeSaved)
{
    Develop test;
    test.Set(u"General"_s, u"Contrast"_s, 30);
    DevelopPicture picture{FromQImage(MakeScene()), {}, SerializeDevelopParams(test.session.GetParams())};
    test.session.Open(picture);
    EXPECT_FALSE(test.session.IsModified());
    picture.showsSettings = false;
    test.session.Open(picture);
    EXPECT_TRUE(test.session.IsModified());
    test.session.MarkSaved();
    EXPECT_FALSE(test.session.IsModified());
}

TEST(DevelopSession, APictureThatWasOnlyTurnedStartsLikeANewOne)
{
    Develop test(true);
    GetDevelopKey().SetString(DefaultOutputSpaceValue, u"AdobeRGB1998.icc"_s);
    CDevelopParams turn = GetDevelopDefaults(true);
    turn.Rotation = {{{true}}, 1};
    DevelopPicture picture = test.session.GetPicture();
    picture.settings = *RotateDevelopSettings({}, turn);
    picture.lens.m_lensModel = u"50mm"_s;
    picture.alwaysCorrectsLens = true;
    test.session.Open(picture);
    GetDevelopKey().SetString(DefaultOutputSpaceValue, {});
    const CDevelopParams& params = test.session.GetParams();
    EXPECT_EQ(params.Rotation.Rotate90, 1);
    EXPECT_EQ(params.ColorProfile.ProfileName, u"AdobeRGB1998.icc"_s);
    EXPECT_TRUE(params.LensDistortion.Active && params.LensDistortion.IsAutoCorrectionEnabled);
}

TEST(DevelopSession, SnapshotsComeBackAndLaterChangesLeaveThemAlone)
{
    Develop test;
    CSnapshotController& snapshots = test.session.Snapshots();
    test.Set(u"General"_s, u"Contrast"_s, 30);
    const QString settings = SerializeDevelopParams(test.session.GetParams());
    EXPECT_TRUE(snapshots.AddSnapshot(u"Hard"_s, settings));
    EXPECT_FALSE(snapshots.AddSnapshot(u"Hard"_s, settings));
    EXPECT_FALSE(snapshots.AddSnapshot(u"a < b"_s, settings));

    EXPECT_FALSE(test.session.Open(
        {FromQImage(MakeScene()), {}, u"<no settings"_s, snapshots.SaveSnapshots() << u"Damaged<no settings"_s}));
    EXPECT_FALSE(test.session.IsModified());
    EXPECT_EQ(snapshots.GetCurrentName(), u"Hard"_s);
    test.Set(u"General"_s, u"Contrast"_s, -20);
    EXPECT_TRUE(snapshots.GetCurrentName().isEmpty());
    EXPECT_FALSE(test.session.ApplySnapshot(u"Damaged"_s));
    EXPECT_EQ(test.session.GetParams().Exposure.Contrast, -20);
    EXPECT_TRUE(test.session.ApplySnapshot(u"Hard"_s));
    EXPECT_EQ(test.session.GetParams().Exposure.Contrast, 30);
}

TEST(DevelopSession, OfTwoSnapshotsWithOneNameEachCanBeReached)
{
    CSnapshotController snapshots;
    snapshots.ReplaceSnapshots({u"Hard<1"_s, u">Hard<2"_s, u"Hard (2)<3"_s});
    EXPECT_EQ(snapshots.GetCurrentName(), u"Hard (2)"_s);
    snapshots.DeleteSnapshot(u"Hard (2)"_s);
    EXPECT_EQ(snapshots.SaveSnapshots(), QStringList({u"Hard<1"_s, u"Hard (2) (2)<3"_s}));
}

TEST(DevelopPage, LocalAdjustmentsActWhereTheyWereDrawnAndThePreviewAgrees)
{
    const struct {
        QString group;
        QPoint from, to, inside, outside;
    } cases[] = {{u"Brushes"_s, {40, 60}, {120, 60}, {80, 60}, {80, 120}},
        {u"Linear gradients"_s, {80, 60}, {80, 100}, {20, 40}, {20, 130}},
        {u"Radial gradients"_s, {80, 120}, {110, 170}, {80, 150}, {120, 120}}};
    for (const auto& drawn : cases) {
        SCOPED_TRACE(drawn.group.toStdString());
        Develop test;
        test.Find(u"Turn and straighten"_s, u"Turn right"_s).click();
        const QImage before = test.Saved();
        test.Fetch(DevelopTab::Tune, drawn.group);
        test.Drag(drawn.from, drawn.to);
        test.preview.Wait();
        EXPECT_NE(ToQImage(test.preview.GetPixels()).pixel(drawn.inside), before.pixel(drawn.inside)); // the mask
        EXPECT_EQ(test.Saved().pixel(drawn.inside), before.pixel(drawn.inside));

        test.Set(drawn.group, u"Exposure"_s, -2);
        test.preview.Wait();
        const QImage after = test.Saved(), shown = ToQImage(test.preview.GetPixels());
        EXPECT_LT(qGray(after.pixel(drawn.inside)), qGray(before.pixel(drawn.inside)) * 3 / 4);
        EXPECT_NEAR(qGray(after.pixel(drawn.outside)), qGray(before.pixel(drawn.outside)), 1);
        EXPECT_NEAR(qGray(shown.pixel(drawn.inside)), qGray(after.pixel(drawn.inside)), 2);

        test.Find(drawn.group, u"Invert"_s).click();
        EXPECT_NEAR(qGray(test.Saved().pixel(drawn.inside)), qGray(before.pixel(drawn.inside)), 1);
        EXPECT_EQ(test.session.GetPosition(), 4);
    }
}
