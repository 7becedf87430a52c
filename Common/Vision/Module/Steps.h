// Inside the module, work that is stopped ends by an exception, as work does that the library gives up.
#pragma once

#include "Common/Vision/IVision.h"

namespace orv::MultiImageProcessing {

struct WorkStopped { };

class CSteps {
public:
    CSteps(const IVision::GoesOn& goesOn, int total)
        : m_goesOn(goesOn)
        , m_total(total)
    {
        Check();
    }

    void Check() const
    {
        if (!m_goesOn(m_done, m_total))
            throw WorkStopped();
    }
    void Step()
    {
        ++m_done;
        Check();
    }

private:
    const IVision::GoesOn& m_goesOn;
    const int m_total;
    int m_done = 0;
};

} // namespace orv::MultiImageProcessing
