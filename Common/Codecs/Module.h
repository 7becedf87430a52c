// What every decoder module answers to the program's one question.
#pragma once

#include "Common/Codecs/CDecoder.h"

#include <array>

namespace orv {

inline orv_module DescribeModule(uint32_t kinds, const char* name, const char* licence = "")
{
    return {
        .size = sizeof(orv_module),
        .api = ORV_API,
        .kinds = kinds,
        .flags = 0,
        .version = {1, 0, 0, 0},
        .name = name,
        .company = "MirellDesk",
        .licence = licence,
    };
}

template<const auto& Readers>
const void* AnswerQuery(const orv_module& module, uint32_t api, uint32_t kind, const orv_host* host)
{
    if (api != ORV_API)
        return nullptr;
    s_host = host;
    return kind == 0 ? static_cast<const void*>(&module) : kind == ORV_DECODER ? DecoderTable<Readers>() : nullptr;
}

} // namespace orv
