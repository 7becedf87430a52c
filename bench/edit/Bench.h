// What the parts of bench-edit share.
#pragma once

#include "Common/LayerEngine/CEMMultiLayerManager.h"

#include <QElapsedTimer>

namespace bench {

constexpr QSize Canvas(6000, 4000), View(1920, 1080);

template<typename Work>
double Milliseconds(const Work& work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

// Ten photographs with four blend modes and three masks; the fifth is selected.
std::shared_ptr<orv::CEMMultiLayerManager> MakeDocument(const QStringList& photographs, const QString& folder);

// Prints the median of so many frames, the time that 95 of 100 keep, and the processor time of one.
void TimeFrames(const char* what, int count, const std::function<void(int frame)>& draw);
void PrintMemory(const char* when, const orv::DocumentState& document);

void BenchDrawing(const std::shared_ptr<orv::CEMMultiLayerManager>& document, const QString& picturesFolder);
void BenchView(const std::shared_ptr<orv::CEMMultiLayerManager>& document);
void BenchFiles(const orv::DocumentState& document, const QString& folder, bool withPeer);

} // namespace bench
