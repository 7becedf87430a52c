// The times that the options offer for each picture: seconds up to a minute, then minutes up to a quarter of an hour.
#pragma once

#include <QString>

#include <algorithm>
#include <chrono>

namespace SlideTimes {

constexpr int First = 1, Last = 74; // places on the slider

[[nodiscard]] constexpr std::chrono::seconds AtPlace(int place)
{
    return place <= 60 ? std::chrono::seconds(place) : std::chrono::minutes(place - 59);
}
[[nodiscard]] constexpr int FindPlace(std::chrono::seconds time)
{
    const auto seconds = static_cast<int>(time.count());
    return seconds <= 60 ? seconds : std::min(seconds / 60 + 59, Last);
}
[[nodiscard]] QString Describe(std::chrono::seconds time); // "10 seconds"

} // namespace SlideTimes
