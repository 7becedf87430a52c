// ProcessJob: a profile as work for the batch pipeline.
#pragma once

#include "Products/Mirell/Batch/Pipeline/BatchJob.h"
#include "Products/Mirell/BatchProcess/Profile/CBatchProfile.h"

// Gets a picture in small before and after its operations, now and then, from the run's threads. The first one comes
// twice: without its result, and with it.
using ShowProcessed = std::function<void(const orv::CDIBPtr& before, const orv::CDIBPtr& after)>;

// A failure is a sentence for people: something that the profile needs is missing. Reads the watermark.
[[nodiscard]] orv::Result<BatchJob> MakeProcessJob(
    const CBatchProfile& profile, const CDirRefTable& pictures, ShowProcessed show = {});

[[nodiscard]] BatchTarget GetBatchTarget(const orv::FilterValues& output);
// The name that the template gives to a picture.
[[nodiscard]] QString GetProcessedName(
    const orv::FilterValues& output, const QString& path, int index, const IDirEntry* entry);
[[nodiscard]] uint32_t GetProcessedFormat(const orv::FilterValues& output); // 0: nothing writes it
