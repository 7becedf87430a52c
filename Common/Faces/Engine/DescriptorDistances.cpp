#undef HWY_TARGET_INCLUDE
#define HWY_TARGET_INCLUDE "Common/Faces/Engine/DescriptorDistances.cpp"
#include "Common/Faces/Engine/DescriptorDistances.h"

#include <hwy/foreach_target.h> // compiles this file once for each kind of processor
#include <hwy/highway.h>

HWY_BEFORE_NAMESPACE();
namespace HWY_NAMESPACE {

namespace hn = hwy::HWY_NAMESPACE;

// Four queries share each load of a row: the processor counts, not the memory.
void Measure(const float* const* queries, const float* rows, size_t count, float* const* distances)
{
    constexpr size_t Size = 128;
    const hn::CappedTag<float, 16> tag;
    const size_t lanes = hn::Lanes(tag);
    for (size_t row = 0; row < count; ++row, rows += Size) {
        auto a = hn::Zero(tag), b = a, c = a, d = a;
        for (size_t i = 0; i < Size; i += lanes) {
            const auto values = hn::LoadU(tag, rows + i);
            const auto add = [&](auto& sum, const float* query) {
                const auto difference = hn::Sub(values, hn::LoadU(tag, query + i));
                sum = hn::MulAdd(difference, difference, sum);
            };
            add(a, queries[0]);
            add(b, queries[1]);
            add(c, queries[2]);
            add(d, queries[3]);
        }
        distances[0][row] = hn::GetLane(hn::SumOfLanes(tag, a));
        distances[1][row] = hn::GetLane(hn::SumOfLanes(tag, b));
        distances[2][row] = hn::GetLane(hn::SumOfLanes(tag, c));
        distances[3][row] = hn::GetLane(hn::SumOfLanes(tag, d));
    }
}

} // namespace HWY_NAMESPACE
HWY_AFTER_NAMESPACE();

#if HWY_ONCE
HWY_EXPORT(Measure);

void MeasureDescriptors(const float* const (&queries)[QueriesAtOnce], const float* rows, size_t count,
    float* const (&distances)[QueriesAtOnce])
{
    HWY_DYNAMIC_DISPATCH(Measure)(queries, rows, count, distances);
}
#endif
