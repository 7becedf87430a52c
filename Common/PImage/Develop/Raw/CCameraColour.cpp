#include "Common/PImage/Develop/Raw/CCameraColour.h"

#include <algorithm>
#include <cmath>

namespace orv {

namespace {

// Robertson's lines of equal temperature (Wyszecki and Stiles): where they cross the curve of black bodies in uv, and
// their slope.
struct Isotherm {
    double mired, u, v, slope;

    [[nodiscard]] QPointF Place() const { return {u, v}; }
    [[nodiscard]] QPointF Upwards() const { return QPointF(-1, -slope) / std::hypot(1, slope); }
};
constexpr Isotherm s_isotherms[] = {{0, 0.18006, 0.26352, -0.24341}, {10, 0.18066, 0.26589, -0.25479},
    {20, 0.18133, 0.26846, -0.26876}, {30, 0.18208, 0.27119, -0.28539}, {40, 0.18293, 0.27407, -0.30470},
    {50, 0.18388, 0.27709, -0.32675}, {60, 0.18494, 0.28021, -0.35156}, {70, 0.18611, 0.28342, -0.37915},
    {80, 0.18740, 0.28668, -0.40955}, {90, 0.18880, 0.28997, -0.44278}, {100, 0.19032, 0.29326, -0.47888},
    {125, 0.19462, 0.30141, -0.58204}, {150, 0.19962, 0.30921, -0.70471}, {175, 0.20525, 0.31647, -0.84901},
    {200, 0.21142, 0.32312, -1.0182}, {225, 0.21807, 0.32909, -1.2168}, {250, 0.22511, 0.33439, -1.4512},
    {275, 0.23247, 0.33904, -1.7298}, {300, 0.24010, 0.34308, -2.0637}, {325, 0.24792, 0.34655, -2.4681},
    {350, 0.25591, 0.34951, -2.9641}, {375, 0.26400, 0.35200, -3.5814}, {400, 0.27218, 0.35407, -4.3633},
    {425, 0.28039, 0.35577, -5.3762}, {450, 0.28863, 0.35714, -6.7262}, {475, 0.29685, 0.35823, -8.5955},
    {500, 0.30505, 0.35907, -11.324}, {525, 0.31320, 0.35968, -15.628}, {550, 0.32129, 0.36011, -23.325},
    {575, 0.32931, 0.36038, -40.770}, {600, 0.33724, 0.36051, -116.45}};
constexpr size_t s_lastIsotherm = std::size(s_isotherms) - 1;

// A line between that one and the one before.
std::pair<QPointF, QPointF> Between(size_t line, double part)
{
    const Isotherm &a = s_isotherms[line - 1], &b = s_isotherms[line];
    const QPointF upwards = a.Upwards() + (b.Upwards() - a.Upwards()) * part;
    return {a.Place() + (b.Place() - a.Place()) * part, upwards / std::hypot(upwards.x(), upwards.y())};
}

// Light sources as EXIF numbers them; 0 for those without a temperature.
double KelvinOf(int illuminant)
{
    constexpr std::pair<int, double> lights[] = {{1, 5500}, {2, 4150}, {3, 2850}, {4, 5500}, {9, 5500}, {10, 6500},
        {11, 7500}, {12, 6400}, {13, 5050}, {14, 4150}, {15, 3525}, {16, 2925}, {17, 2850}, {18, 4874}, {19, 6774},
        {20, 5500}, {21, 6500}, {22, 7500}, {23, 5000}, {24, 3200}};
    const auto* found = std::ranges::find(lights, illuminant, &std::pair<int, double>::first);
    return found == std::end(lights) ? 0 : found->second;
}

} // namespace

ColourTemperature ColourTemperature::OfWhite(QPointF xy)
{
    const QPointF uv = QPointF(2 * xy.x(), 3 * xy.y()) / (1.5 - xy.x() + 6 * xy.y());
    const auto beyond = [&](size_t line) {
        const QPointF away = uv - s_isotherms[line].Place(), upwards = s_isotherms[line].Upwards();
        return away.x() * upwards.y() - away.y() * upwards.x();
    };
    size_t line = 1;
    while (line < s_lastIsotherm && beyond(line) > 0)
        ++line;
    const double part = std::clamp(beyond(line - 1) / (beyond(line - 1) - beyond(line)), 0.0, 1.0);
    const auto [place, upwards] = Between(line, part);
    return {1e6 / std::max(std::lerp(s_isotherms[line - 1].mired, s_isotherms[line].mired, part), 10.0),
        3000 * QPointF::dotProduct(uv - place, upwards)};
}

QPointF ColourTemperature::ToWhite() const
{
    const double mired = std::clamp(1e6 / kelvin, 0.0, 600.0);
    size_t line = 1;
    while (line < s_lastIsotherm && s_isotherms[line].mired < mired)
        ++line;
    const double before = s_isotherms[line - 1].mired;
    const auto [place, upwards] = Between(line, (mired - before) / (s_isotherms[line].mired - before));
    const QPointF uv = place + upwards * (tint / 3000);
    return QPointF(1.5 * uv.x(), uv.y()) / (uv.x() - 4 * uv.y() + 2);
}

CCameraColour::CCameraColour(const RAWRenderSettings& raw)
    : m_channels(raw.channelCount == 4 ? 4 : 3)
{
    for (size_t i = 0; i < m_channels; ++i)
        m_asShotNeutral[i] = raw.asShotMultipliers[i] > 0 ? 1 / std::clamp(raw.asShotMultipliers[i], 0.001, 1000.0) : 1;
    for (const CameraProfile::Calibration& one : raw.params.m_profile.calibrations)
        if (const ColourMatrix matrix = ColourMatrix::FromRows(one.colorMatrix);
            one.colorMatrix.size() == 3 * m_channels && matrix.Inverted() != ColourMatrix())
            m_calibrations.push_back({KelvinOf(one.illuminant), matrix});
    if (m_calibrations.size() == 2
        && (m_calibrations[0].kelvin * m_calibrations[1].kelvin == 0
            || m_calibrations[0].kelvin == m_calibrations[1].kelvin))
        m_calibrations.pop_back();
    std::ranges::sort(m_calibrations, {}, &Calibration::kelvin);
    if (m_calibrations.empty()) {
        ColourMatrix toRgb = DevelopColourSpace::Named({}).toXYZ.Inverted() * AdaptWhite(WhiteD65, WhiteD50);
        toRgb.rows[3] = toRgb.rows[1];
        m_calibrations.push_back({6500, ColourMatrix::Diagonal(m_asShotNeutral) * toRgb});
    }
}

ColourMatrix CCameraColour::FromXYZ(QPointF white) const
{
    const Calibration &warm = m_calibrations.front(), &cold = m_calibrations.back();
    ColourMatrix mixed = warm.fromXYZ;
    if (&warm == &cold)
        return mixed;
    const double part = std::clamp(
        (1 / warm.kelvin - 1 / ColourTemperature::OfWhite(white).kelvin) / (1 / warm.kelvin - 1 / cold.kelvin), 0.0,
        1.0);
    for (size_t i = 0; i < 16; ++i)
        mixed.rows[i / 4][i % 4] = std::lerp(mixed.rows[i / 4][i % 4], cold.fromXYZ.rows[i / 4][i % 4], part);
    return mixed;
}

QPointF CCameraColour::WhiteOfNeutral(const ColourMatrix::Vector& sensorValues) const
{
    // The matrix depends on the light that it is to find.
    QPointF white = WhiteD50;
    for (int round = 0; round < 30; ++round)
        white = (white + XyOf(FromXYZ(white).Inverted() * sensorValues)) / 2;
    return white;
}

CCameraColour::Rendering CCameraColour::GetRendering(const CDevelopWhiteBalanceParams& balance) const
{
    QPointF white = GetAsShotWhite();
    ColourMatrix::Vector neutral = m_asShotNeutral;
    if (balance.IsCustom()) {
        white += (ColourTemperature{double(balance.Temperature), double(balance.Tint)}.ToWhite() - white)
            * (balance.Strength / 100.0);
        neutral = FromXYZ(white) * XYZOfWhite(white);
    }
    Rendering rendering{};
    const double strongest = std::max(std::ranges::max(neutral), 1e-9);
    for (size_t i = 0; i < m_channels; ++i) {
        neutral[i] = std::max(neutral[i] / strongest, 0.001);
        rendering.multipliers[i] = 1 / neutral[i];
    }
    // Scaled so that equal values give exactly white, also for a light so odd that it had to be limited.
    const ColourMatrix fromWorking = FromXYZ(white) * AdaptWhite(WhiteD50, white);
    ColourMatrix::Vector ofWhite = fromWorking * XYZOfWhite(WhiteD50);
    const double least = std::ranges::max(ofWhite) * 0.001;
    for (size_t i = 0; i < m_channels; ++i)
        ofWhite[i] = std::max(ofWhite[i], least);
    rendering.toXYZ = fromWorking.Inverted() * ColourMatrix::Diagonal(ofWhite);
    return rendering;
}

} // namespace orv
