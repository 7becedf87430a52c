#include "Common/Vision/Module/LargeMats.h"

#include "Common/Base/LargeMemory.h"

#include <opencv2/core.hpp>

namespace orv {

namespace {

class CLargeMatAllocator final : public cv::MatAllocator {
public:
    cv::UMatData* allocate(int dimensions, const int* sizes, int type, void* given, size_t* steps, cv::AccessFlag,
        cv::UMatUsageFlags) const override
    {
        size_t total = CV_ELEM_SIZE(type);
        for (int i = dimensions - 1; i >= 0; --i) {
            if (steps && given && steps[i] != cv::Mat::AUTO_STEP)
                total = steps[i];
            else if (steps)
                steps[i] = total;
            total *= size_t(sizes[i]);
        }
        void* const memory = given ? given : AllocateLarge(total);
        if (!memory)
            CV_Error(cv::Error::StsNoMem, "no memory for a matrix");
        auto* const data = new cv::UMatData(this);
        data->data = data->origdata = static_cast<uchar*>(memory);
        data->size = total;
        if (given)
            data->flags |= cv::UMatData::USER_ALLOCATED;
        return data;
    }
    bool allocate(cv::UMatData* data, cv::AccessFlag, cv::UMatUsageFlags) const override { return data; }
    void deallocate(cv::UMatData* data) const override
    {
        if (!data)
            return;
        if (!(data->flags & cv::UMatData::USER_ALLOCATED))
            std::free(data->origdata);
        delete data;
    }
};

} // namespace

void UseLargeMats()
{
    static CLargeMatAllocator s_allocator;
    cv::Mat::setDefaultAllocator(&s_allocator);
}

} // namespace orv
