// CPSFilterTask: one run of another maker's filter on a picture, in a helper process.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

#include <QString>

#include <vector>

namespace orv {

class CPSFilterTask {
public:
    CPSFilterTask(QString path, std::vector<double> numbers)
        : m_path(std::move(path))
        , m_numbers(std::move(numbers))
    {
    }

    // In the source's format. Empty when the filter crashed, or `progress` stopped it: that works at any moment.
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const Progress& progress) const;

private:
    QString m_path;
    std::vector<double> m_numbers; // see FilterJob
};

} // namespace orv
