// The settings of the painting tools' filters.
#pragma once

#include "Common/PImage/Filters/CFilterParams.h"

namespace orv {

// Where a stroke has painted, and how much.
struct StrokeRecord {
    QRect m_strokeRect;
    CDIBPtr m_pStrokeMask;
    bool operator==(const StrokeRecord&) const = default;
};

struct CAirBrushParams : CFilterParamsOf<CAirBrushParams> {
    CDIBPtr m_pStrokeMask;
    int m_opacity = 100; // of 65535
    ColorQuad m_color;

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_pStrokeMask), Unstored(m_opacity), Unstored(m_color)};
    }
};

struct CBlurBrushParams : CFilterParamsOf<CBlurBrushParams> {
    StrokeRecord m_stroke;
    int m_strength = 0;

    [[nodiscard]] FieldList Fields() override { return {Unstored(m_stroke), {"Strength", m_strength, -100, 100}}; }
};

struct CDodgeAndBurnBrushParams : CFilterParamsOf<CDodgeAndBurnBrushParams> {
    int m_brushMode = 4;
    StrokeRecord m_stroke;
    int m_strength = 0;
    int m_range = 0;

    [[nodiscard]] FieldList Fields() override
    {
        return {
            Unstored(m_brushMode), Unstored(m_stroke), {"Strength", m_strength, -100, 100}, {"Range", m_range, 0, 100}};
    }
};

struct CSaturationBrushParams : CFilterParamsOf<CSaturationBrushParams> {
    StrokeRecord m_stroke;
    int m_strength = 0;
    bool m_useVibrance = false;

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_stroke), {"Strength", m_strength, -100, 100}, {"UseVibrance", m_useVibrance}};
    }
};

struct CEraserBrushParams : CFilterParamsOf<CEraserBrushParams> {
    ColorQuad m_color;

    [[nodiscard]] FieldList Fields() override { return {{"Color", m_color}}; }
};

// Pixels are carried from the first point to the second.
struct CHealAndCloneBrushParams : CFilterParamsOf<CHealAndCloneBrushParams> {
    QPoint m_point1;
    QPoint m_point2;

    [[nodiscard]] FieldList Fields() override { return {Unstored(m_point1), Unstored(m_point2)}; }
};

struct CFillFunctionParams : CFilterParamsOf<CFillFunctionParams> {
    QPointF m_target;
    int m_threshold = 0;
    bool m_contiguous = true;
    ColorQuad m_fillColor;
    int m_opacity = 100;
    int m_blendMode = 0;
    bool m_alphaBlend = false;
    CDIBPtr m_pFillDIB;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Target", m_target}, {"Threshold", m_threshold, 0, 255}, {"Contiguous", m_contiguous},
            {"Fill", m_fillColor}, {"Opacity", m_opacity, 0, 100}, {"BlendMode", m_blendMode, 0, 24},
            {"AlphaBlend", m_alphaBlend}, Unstored(m_pFillDIB)};
    }
};

struct CMorphologyParams : CFilterParamsOf<CMorphologyParams> {
    int m_amount = 0; // pixels by which a mask grows or shrinks

    [[nodiscard]] FieldList Fields() override { return {{"Amount", m_amount, -1000, 1000}}; }
};

} // namespace orv
