#include "Common/Threads/ReleaseLater.h"

#include <gtest/gtest.h>

#include <future>

TEST(ReleaseLater, NobodyWaitsForWhatHangs)
{
    std::promise<void> drive;
    orv::ReleaseSoon({nullptr, [answer = drive.get_future().share()](void*) { answer.wait(); }});
    drive.set_value(); // would never come
}
