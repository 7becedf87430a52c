#include "Common/PImage/GradientMask.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Effects/Colour/CToneTable.h"
#include "Common/PImage/Pixels/CDice.h"

#include <cmath>

namespace orv {

CDIBPtr MakeLinearGradientMask(QSize size, QPoint full, QPoint empty, const Progress& progress)
{
    const CDIBPtr mask = CDIBFactory::GetInstance()->GetGrayDIB(size.width(), size.height());
    if (!mask)
        return {};
    const QPointF way = QPointF(empty) - QPointF(full), step = way / std::max(QPointF::dotProduct(way, way), 1.0);
    const CToneTable fading([](float part) { return 255 * std::exp(-5 * part * part); });
    const auto rows = [&, levelAt = fading.Curve()](int first, int end) {
        for (int y = first; y < end; ++y) {
            CDice dice(12, y);
            uint8_t* row = mask->GetScanLine(y);
            for (int x = 0; x < size.width(); ++x) {
                const auto part = float(QPointF::dotProduct(QPointF(x, y) - QPointF(full), step));
                row[x] = part > 1.00001F ? 0 : uint8_t(levelAt(part) + float(dice.Throw(100)) / 100);
            }
        }
    };
    return ParallelRows(size.height(), 16, rows, progress) ? mask : CDIBPtr();
}

} // namespace orv
