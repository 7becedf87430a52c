#include "Common/PImage/Filters/Blur/CTiltShift.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Filters/Nature/CWind.h"
#include "Common/PImage/Filters/Overlays/CTextParams.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"
#include "Common/PImage/Filters/Params/PageParams.h"
#include "Common/PImage/Filters/Params/RepairParams.h"
#include "Common/PImage/Filters/StoredFields.h"

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;
using testing::HasSubstr;

namespace {

QString AsAction(const CFilterParams& params)
{
    CXMLNode element(u"Step"_s);
    SaveFields(params.FieldsToRead(), element);
    return CXMLParser().ToString(&element);
}

bool FromAction(const QString& text, CFilterParams& params)
{
    CXMLParser document;
    return document.Parse(text) && LoadFields(*document.GetRoot(), params.Fields());
}

TEST(Fields, ComeBackFromBothStoredForms)
{
    CWindParams wind;
    wind.m_color = {1, 2, 3};
    GetConvolutionKernel(wind.m_filter, 21);
    CCropParams crop;
    crop.m_cropRect = {1, 2, 30, 40};
    crop.m_anchor.emplace().m_anchorPoint = AnchorPositioningParams::Point::BottomRight;
    CTextParams text;
    text.m_text = u"a <b> & \"c\"\nd"_s;
    CRedEyeParams eyes;
    eyes.m_centerPoints = {{0.5, 0.25}, {0.75, 0.125}};
    eyes.m_sizes = {0.5, 0};
    CTiltShiftParams tilt;
    tilt.m_lensBlur.m_size = 0.5;
    tilt.m_blurType = TiltShiftBlur::Lens;
    CColorLUTParams table;
    table.m_data = {0, 0.5F, 1};
    CAdvancedBlackAndWhiteParams grey;
    grey.m_balance[7] = -3;

    for (CFilterParams* params :
        std::initializer_list<CFilterParams*>{&wind, &crop, &text, &eyes, &tilt, &table, &grey}) {
        SCOPED_TRACE(AsAction(*params).toStdString());
        const auto read = params->Clone();
        read->Reset();
        EXPECT_FALSE(read->IsEqual(params));
        EXPECT_TRUE(FromAction(AsAction(*params), *read));
        EXPECT_TRUE(read->IsEqual(params));

        CEITCCXMLParser written(u"Page"_s), settings;
        WriteSettings(params->Fields(), written);
        ASSERT_TRUE(settings.Parse(written.ToString()));
        read->Reset();
        ReadSettings(settings, read->Fields());
        EXPECT_TRUE(read->IsEqual(params));
    }
    EXPECT_THAT(AsAction(wind).toStdString(), HasSubstr("<Threshold>60</Threshold><Color>66051</Color>"));
    EXPECT_THAT(AsAction(crop).toStdString(), HasSubstr(">WAP_BR<"));
}

TEST(Fields, AStrangersValuesAreClampedOrRefused)
{
    const QString good = AsAction(CWindParams());
    CWindParams wind;
    EXPECT_TRUE(FromAction(QString(good).replace(u"<Angle>160"_s, u"<Angle>99999"_s), wind));
    EXPECT_EQ(wind.m_angle, 359);
    EXPECT_FALSE(FromAction(QString(good).replace(u"<Size>3"_s, u"<Size>9"_s), wind));
    EXPECT_FALSE(FromAction(QString(good).remove(u"<Strength>20</Strength>"_s), wind));
    EXPECT_FALSE(ConvolutionKernelFromText(u"Mine,7,1,2,3"_s, wind.m_filter));

    CTiltShiftParams tilt;
    EXPECT_TRUE(tilt.SetNumber("Size", std::nan("")));
    EXPECT_EQ(tilt.GetNumber("Size"), 0);
    EXPECT_FALSE(tilt.SetNumber("size", 1));
}

} // namespace
